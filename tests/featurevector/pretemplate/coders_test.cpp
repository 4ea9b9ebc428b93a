/*
 * Checks the byte coders and what is built on them: Huffman and run-length streams, the graph
 * record, the 8 x 8 cosine transform and the block image coder. Known streams pin the format,
 * round trips show that data comes back, and forged streams must end in a fatal error. To forge
 * the inner data of an image or a graph, the tests strip the outer byte coder, change the bytes
 * and encode them again, so the outer sums still fit.
 */
#include <numbers>
#include <random>
#include <vector>

#include "featurevector/pretemplate/block_transform.h"
#include "featurevector/pretemplate/graph_record.h"
#include "featurevector/pretemplate/huffman.h"
#include "featurevector/pretemplate/jpv_coder.h"
#include "featurevector/pretemplate/run_length.h"
#include "support/children.h"
#include "support/expect_fatal.h"
#include "support/make_graph.h"
#include "support/pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;

kbs_ByteArr arrayOf(const Bytes& bytes) {
  kbs_ByteArr array(int32_t(bytes.size()));
  std::copy(bytes.begin(), bytes.end(), array.begin());
  return array;
}

Bytes bytesOf(const kbs_ByteArr& array) { return {array.begin(), array.end()}; }

// The coders share one signature, so one helper runs any of them from vector to vector.
Bytes through(void (*coder)(const kbs_ByteArr&, kbs_ByteArr&), const Bytes& bytes) {
  kbs_ByteArr out;
  coder(arrayOf(bytes), out);
  return bytesOf(out);
}

void huffmanDecode(const kbs_ByteArr& in, kbs_ByteArr& out) { qpt_huffmanDecode(in, out); }

// An encoded image is Huffman coded as a whole. This takes that layer off, and imageOf puts it
// back before it decodes.
Bytes rawStreamOf(const kim_ByteImage& image, const qpt_JpvParam& param = {}) {
  kbs_ByteArr coded;
  qpt_Jpv(param).encodeImage(image, coded);
  return through(huffmanDecode, bytesOf(coded));
}

kim_ByteImage imageOf(const Bytes& raw, const qpt_JpvParam& param = {}) {
  kim_ByteImage image;
  qpt_Jpv(param).decodeImage(arrayOf(through(qpt_huffmanEncode, raw)), image);
  return image;
}

// A stream starts with the plain length in four bytes, low byte first, and but for the empty and
// the single-valued Huffman stream ends with the sum of the plain bytes: 9 + 4 = 13. In run-length
// streams an escape byte follows the length, here a value that the data lacks. A run is the
// escape, the count less one and the value, so 0, 3, 5 is four fives. The 300 zeros need two runs,
// 256 + 44.
TEST(ByteCoders, WriteTheKnownStreams) {
  const struct {
    bool huffman;
    Bytes plain, coded;
  } cases[] = {
      {true, {}, {0, 0, 0, 0}},
      {true, Bytes(300, 7), {0x2C, 1, 0, 0, 0, 7}},
      {true, {9, 4}, {2, 0, 0, 0, 1, 4, 9, 3, 1, 13, 0, 0, 0}},
      {true, {0x61, 0x62, 0x63}, {3, 0, 0, 0, 2, 0x63, 1, 0x61, 0x62, 13, 13, 0x26, 1, 0, 0}},
      {false, {5, 5, 5, 5, 7}, {5, 0, 0, 0, 0, 0, 3, 5, 7, 0x1B, 0, 0, 0}},
      {false, Bytes(300, 0), {0x2C, 1, 0, 0, 1, 1, 255, 0, 1, 43, 0, 0, 0, 0, 0}},
  };
  for (const auto& [huffman, plain, coded] : cases) {
    EXPECT_EQ(through(huffman ? qpt_huffmanEncode : qpt_runLengthEncode, plain), coded);
    EXPECT_EQ(through(huffman ? huffmanDecode : qpt_runLengthDecode, coded), plain);
  }
}

TEST(ByteCoders, RestoreEveryValueAndLongCodes) {
  // The counts of the first 14 values double from 16 to 131072, while the others occur once in
  // about 262000 bytes, which asks for codes of some 18 bits. As every value occurs, the
  // run-length coder finds none free for its escape.
  Bytes plain;
  for (int value = 0; value < 256; ++value)
    plain.insert(plain.end(), value < 14 ? 16u << value : 1, uint8_t(value));
  EXPECT_EQ(through(qpt_runLengthDecode, through(qpt_runLengthEncode, plain)), plain);
  // The run-length coder goes first, while equal bytes still stand together; the Huffman coder
  // gets them mixed, with a fixed seed.
  std::shuffle(plain.begin(), plain.end(), std::mt19937(2));
  EXPECT_EQ(through(huffmanDecode, through(qpt_huffmanEncode, plain)), plain);
}

TEST(ByteCoders, RefuseLyingStreams) {
  const Bytes huffman[] = {
      {1, 0, 0},
      {0xFF, 0xFF, 0xFF, 0xFF, 0, 7},                        // 4 GB of one value
      {0xFF, 0xFF, 0xFF, 0x7F, 1, 4, 9, 3, 1, 13, 0, 0, 0},  // more bytes than bits
      {2, 0, 0, 0, 1, 4, 9, 3, 1, 14, 0, 0, 0},              // a wrong sum
      {2, 0, 0, 0, 1, 4, 9, 1, 1, 13, 0, 0, 0},              // a pair that doesn't exist
      {2, 0, 0, 0, 1, 0, 0, 0, 1, 13, 0, 0, 0},              // a cycle
  };
  for (const Bytes& coded : huffman) EXPECT_FATAL(through(huffmanDecode, coded));
  // The first stream claims 2^31 - 1 bytes but holds one run of 256. In the second the sum 15 fits
  // three fives, so only the run of four is wrong. The third has the sum 6 for a single 5.
  const Bytes runLength[] = {
      {0xFF, 0xFF, 0xFF, 0x7F, 0, 0, 255, 5},
      {3, 0, 0, 0, 0, 0, 3, 5, 15, 0, 0, 0},  // a run beyond the end
      {1, 0, 0, 0, 0, 5, 6, 0, 0, 0},
  };
  for (const Bytes& coded : runLength) EXPECT_FATAL(through(qpt_runLengthDecode, coded));
}

// The z of -0.003 is finer than the fixed-point step and comes back as 0. The highest and lowest
// group bits are set to show that the whole word is kept.
TEST(GraphRecord, KeepsNodesInFixedPoint) {
  kgp_SpatialGraph graph = makeGraph({{7, 1.5f, -2.25f, -0.003f}});
  graph.node(0).groupBitField = 0x80000001;
  graph.principalMat.m01 = -0.5f;
  const kbs_ByteArr coded = qpt_encodeGraph(graph);

  Bytes record = through(qpt_runLengthDecode, bytesOf(coded));
  ASSERT_EQ(record.size(), 60u);
  EXPECT_EQ(Bytes(record.begin() + 13, record.begin() + 18), (Bytes{0, 0x40, 0x80, 0x87, 0x81}));
  const kgp_SpatialGraph back = qpt_decodeGraph(coded);
  expectNodes(back, {{7, 1.5f, -2.25f, 0}}, 0);
  EXPECT_EQ(back.node(0).groupBitField.word, 0x80000001u);
  EXPECT_TRUE(back.principalMat == graph.principalMat);

  record[3] += 0x40;  // In 32 bits, 2^30 + 1 nodes would take the same 60 bytes.
  EXPECT_FATAL(qpt_decodeGraph(arrayOf(through(qpt_runLengthEncode, record))));
  // The record has no place for edges, so a graph with one must be refused and not lose it
  // silently.
  graph.appendNode();
  graph.addEdge(0, 1);
  EXPECT_FATAL(qpt_encodeGraph(graph));

  graph.resetNodes(10000);
  EXPECT_EQ(qpt_decodeGraph(qpt_encodeGraph(graph)).nodeCount(), 10000);
  // A stream of about 12 KB that swells to a million bytes.
  EXPECT_FATAL(qpt_decodeGraph(arrayOf(through(qpt_runLengthEncode, Bytes(1000000)))));
}

TEST(BlockTransform, IsTheTextbookCosineTransform) {
  const kim_ByteImage pixels = noisePicture(8, 8);
  qpt_Block samples;
  for (size_t i = 0; i < 64; ++i) samples[i] = pixels.data()[i] - 128;
  const qpt_Block coefficients = qpt_forwardTransform(samples);
  const qpt_Block back = qpt_inverseTransform(coefficients);
  // The waves carry no scale factors, so a flat block of 100 gives 64 * 100 = 6400 as its first
  // coefficient, and the inverse has to undo that scale.
  const auto wave = [](size_t frequency, size_t n) {
    return std::cos(std::numbers::pi * double(frequency * (2 * n + 1)) / 16);
  };
  for (size_t i = 0; i < 64; ++i) {
    double expected = 0;
    // The coefficients are stored transposed: i / 8 is the frequency along x and i % 8 the one
    // along y.
    for (size_t j = 0; j < 64; ++j)
      expected += samples[j] * wave(i / 8, j % 8) * wave(i % 8, j / 8);
    EXPECT_NEAR(coefficients[i], expected, 6) << i;
    EXPECT_NEAR(back[i], samples[i], 4) << i;
  }
}

// The raw stream is the width and the height, four bytes each, and then the blocks. An image
// without pixels keeps its other dimension. At 9 x 2, two blocks are stored for pixels that need
// little more than one.
TEST(JpvCoder, WritesTheKnownStreams) {
  const struct {
    kim_ByteImage image;
    Bytes raw;
  } cases[] = {
      {flatPicture(0, 5, 0), {0, 0, 0, 0, 5, 0, 0, 0}},
      {flatPicture(5, 0, 0), {5, 0, 0, 0, 0, 0, 0, 0}},
      {flatPicture(0, 0, 0), Bytes(8, 0)},
      {flatPicture(9, 2, 128), {9, 0, 0, 0, 2, 0, 0, 0, 0x80, 0x80, 0x80, 0x80}},
      // A sum of 6400 is 128 steps, which needs a high byte. The next block lacks half of it.
      {flatPicture(9, 1, 228), {9, 0, 0, 0, 1, 0, 0, 0, 0x81, 0x7F, 0x81, 0, 0x80, 0x7F, 0xC0}},
  };
  for (const auto& [image, raw] : cases) {
    EXPECT_EQ(rawStreamOf(image), raw);
    EXPECT_TRUE(imageOf(raw).equal(image));
  }
}

TEST(JpvCoder, TakesTheVerticalWaveFirst) {
  const kim_ByteImage image = imageOf({8, 0, 0, 0, 8, 0, 0, 0, 0x80, 0x7E, 0x80 + 50, 0x80});
  EXPECT_EQ(image(0, 0), image(7, 0));
  // The contrast should be about 52, by the sum in the next test.
  EXPECT_GT(image(0, 0), image(0, 7) + 40);
}

TEST(JpvCoder, DropsDetailOutsideTheEllipseOnly) {
  const kim_ByteImage image = noisePicture(40, 24);
  qpt_JpvParam param;
  param.floor = param.factor = param.base = 0;  // All steps count as 1.
  // Outside the ellipse the steps are 2^20 times as large. A coefficient is at most 64 * 128 =
  // 8192, so all round to zero and the corner block turns flat, while the top middle block keeps
  // its detail.
  param.outDownExp = 20;
  const kim_ByteImage back = imageOf(rawStreamOf(image, param), param);
  for (int32_t i = 0; i < 8; ++i) {
    EXPECT_NEAR(back(16 + i, i), image(16 + i, i), 4);
    EXPECT_EQ(back(i, i), back(0, 0));
  }
  // A shift by 32 is more than a 32-bit step can take.
  param.outDownExp = 32;
  EXPECT_FATAL(rawStreamOf(image, param));

  // A stored plane of 5 x 3 blocks, each with 50 steps of 17 of the lowest vertical wave. That is a
  // contrast of 2 * 850 * cos(pi / 16) / 32 = 52, or twice as much where the steps are doubled. The
  // centres of the corner blocks lie at 104 percent of the half axes, all others within 80.
  Bytes stored = {40, 0, 0, 0, 24, 0, 0, 0};
  for (int32_t block = 0; block < 15; ++block)
    for (const int byte : {0x80, 0x7E, 0x80 + 50, 0x80}) stored.push_back(uint8_t(byte));
  qpt_JpvParam doubling;
  // The radius is in percent of the half axes. For a corner block, hypot(16 / 20, 8 / 12) = 1.04
  // lies just outside 1.02.
  doubling.radius = 102;
  doubling.outDownExp = 1;
  const kim_ByteImage waves = imageOf(stored, doubling);
  for (int32_t y = 0; y < 24; y += 8) {
    for (int32_t x = 0; x < 40; x += 8) {
      const bool inCorner = (x == 0 || x == 32) && y != 8;
      EXPECT_NEAR(waves(x, y) - waves(x, y + 7), inCorner ? 104 : 52, 3) << x << ", " << y;
    }
  }
}

TEST(JpvCoder, RefusesLyingStreams) {
  const Bytes streams[] = {
      {1, 0, 0, 0},
      {0, 0x40, 0, 0, 0, 0x40, 0, 0, 0x80, 0x80},  // far more blocks than bytes
      {0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0},
      {1, 0, 0, 0, 1, 0, 0, 0, 0x7F, 0x80},
      {1, 0, 0, 0, 1, 0, 0, 0, 0x80, 0x7F},
      Bytes(9, 0),
  };
  for (const Bytes& raw : streams) EXPECT_FATAL(imageOf(raw));
  // The width is 4096 plus the low byte. There are two bytes for each of 513 blocks, so 4097 is
  // refused for its size and not for lack of data.
  const auto rowOfBlocks = [](uint8_t lowByteOfWidth) {
    Bytes raw = {lowByteOfWidth, 0x10, 0, 0, 1, 0, 0, 0};
    raw.resize(raw.size() + 2 * 513, 0x80);
    return raw;
  };
  EXPECT_EQ(imageOf(rowOfBlocks(0)).width(), 4096);
  EXPECT_FATAL(imageOf(rowOfBlocks(1)));

  // The first plane is 1 x 1 and the second 2 x 1, but both chroma planes must have one size.
  const Bytes unequalPlanes = {0x8A, 0x80, 0x80, 0x80, 1, 0, 0, 0, 1, 0, 0,    0,
                               0x80, 0x80, 2,    0,    0, 0, 1, 0, 0, 0, 0x80, 0x80};
  kim_UVByteImage chroma;
  EXPECT_FATAL(qpt_Jpv().decodeChroma(arrayOf(through(qpt_huffmanEncode, unequalPlanes)), chroma));
}

// The byte sums stop nearly all chance damage, so here they are made to fit.
TEST(JpvCoder, SurvivesDamageBehindTheByteSums) {
  const Bytes plane = rawStreamOf(noisePicture(20, 12));
  const Bytes record =
      through(qpt_runLengthDecode, bytesOf(qpt_encodeGraph(makeGraph({{0, 1, 2}, {1, 3, 4}}))));
  const auto work = [&](int i) {
    // The seed is the number of the run, so a reported damage can be repeated alone.
    std::mt19937 random{unsigned(i)};
    Bytes bytes = i % 4 == 0 ? record : plane;
    // One to three bytes are overwritten, anywhere in the stream, so the sizes in the header are
    // hit as well.
    for (int n = 0; n <= i % 3; ++n) bytes[random() % bytes.size()] = uint8_t(random());
    qpt_JpvParam param;
    // Every fifth run decodes with an extreme step factor, to drive the coefficients far out of
    // their usual range.
    param.factor = i % 5 == 0 ? 1e8f : 7;
    survives([&] {
      if (i % 4 == 0)
        qpt_decodeGraph(arrayOf(through(qpt_runLengthEncode, bytes)));
      else
        imageOf(bytes, param);
    });
  };
  inChildren(600, work, [](int i) { return "damage " + std::to_string(i); });
}

}  // namespace
