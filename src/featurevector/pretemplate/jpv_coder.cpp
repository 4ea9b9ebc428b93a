// A plane is cut into blocks of 8 x 8 pixels. Each is cosine transformed, and its sum is replaced
// by the difference from the mean sum of the blocks to the left and above. The quantised
// coefficients plus 0x8080 are taken in zig-zag order; their high and their low bytes make two
// strings, each of which ends with its last byte other than 0x80.
//
//   plane    width and height as words, then the blocks row by row
//   block    128 + number of high bytes, 128 - number of low bytes, both strings backwards
//   chroma   the length of the first plane as an offset word, the plane of u, the plane of v
//
// The whole is Huffman coded.
#include "featurevector/pretemplate/jpv_coder.h"

#include "featurevector/pretemplate/block_transform.h"
#include "featurevector/pretemplate/coded_bytes.h"
#include "featurevector/pretemplate/face_crop.h"
#include "featurevector/pretemplate/huffman.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpt_Jpv, kbs_Object);

namespace {

constexpr int32_t side = qpt_BLOCK_SIDE;
constexpr int32_t midGrey = 128;
constexpr uint8_t zeroByte = 0x80;
constexpr int32_t valueOffset = 0x8080;
constexpr int32_t planeHeaderSize = 8;
constexpr int32_t blockHeaderSize = 2;

constexpr uint8_t zigZag[qpt_BLOCK_SIZE] = {
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
    41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
    30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

struct BlockSite {
  int32_t x, y, width, height;  // the part inside the image
  int32_t downExp;              // how often the steps are doubled, except that of the sum
  int32_t predictedSum;
};

int64_t blocksAlong(int32_t pixels) { return (int64_t(pixels) + side - 1) / side; }

// `visit` codes or decodes a block and returns its sum. The coder predicts from the true sums, the
// decoder from the decoded ones, so their errors add up; stored pre-templates depend on that.
template <class Visit>
void forEachBlock(const kim_ByteImage& plane, const qpt_JpvParam& param, const Visit& visit) {
  krt_require(param.outDownExp >= 0 && param.outDownExp <= 31);
  if (plane.size() == 0) return;
  const qpt_CentralEllipse ellipse(plane.width(), plane.height(), param.radius);
  kbs_IntArr sumsAbove(int32_t(blocksAlong(plane.width())));
  for (int32_t row = 0; row < blocksAlong(plane.height()); ++row) {
    int32_t sumLeft = 0;
    for (int32_t column = 0; column < sumsAbove.size(); ++column) {
      const int32_t x = side * column, y = side * row;
      sumLeft = sumsAbove[column] = visit(BlockSite{
          .x = x,
          .y = y,
          .width = std::min(side, plane.width() - x),
          .height = std::min(side, plane.height() - y),
          .downExp = ellipse.isOutside(x + side / 2, y + side / 2) ? param.outDownExp : 0,
          .predictedSum = int32_t(uint32_t(sumLeft) + uint32_t(sumsAbove[column]) + 1) >> 1});
    }
  }
}

// The last column and row of the image fill up a block at its border.
qpt_Block samplesAt(const kim_ByteImage& plane, const BlockSite& site) {
  qpt_Block samples;
  int32_t* next = samples.data();
  for (int32_t y = 0; y < side; ++y) {
    const uint8_t* row = &plane(site.x, site.y + std::min(y, site.height - 1));
    for (int32_t x = 0; x < side; ++x) *next++ = row[std::min(x, site.width - 1)] - midGrey;
  }
  return samples;
}

void putSamples(const qpt_Block& samples, const BlockSite& site, kim_ByteImage& plane) {
  for (int32_t y = 0; y < site.height; ++y) {
    uint8_t* row = &plane(site.x, site.y + y);
    for (int32_t x = 0; x < site.width; ++x)
      row[x] = uint8_t(std::clamp(samples[size_t(side * y + x)] + midGrey, 0, 255));
  }
}

void quantise(qpt_Block& block, const kbs_IntArr& reciprocals, int32_t downExp) {
  for (size_t i = 0; i < block.size(); ++i) {
    const int32_t shift = i == 0 ? 0 : downExp;
    const int32_t half = shift > 0 ? 1 << (shift - 1) : 0;
    block[i] = (((reciprocals[int64_t(i)] + half) >> shift) * block[i] + 32768) >> 16;
  }
}

void dequantise(qpt_Block& block, const kbs_IntArr& steps, int32_t downExp) {
  for (size_t i = 0; i < block.size(); ++i)
    block[i] = int32_t(uint32_t(block[i]) * uint32_t(steps[int64_t(i)]) << (i == 0 ? 0 : downExp));
}

// The high or the low bytes of a block, in zig-zag order.
struct ByteString {
  std::array<uint8_t, qpt_BLOCK_SIZE> bytes;

  int32_t length() const {
    size_t count = bytes.size();
    while (count > 0 && bytes[count - 1] == zeroByte) --count;
    return int32_t(count);
  }
  void appendTo(kbs_ByteArr& raw) const {
    for (size_t k = size_t(length()); k-- > 0;) raw.append(bytes[k]);
  }
  void read(qpt_ByteReader& reader, int32_t count) {
    krt_require(count >= 0 && count <= qpt_BLOCK_SIZE);
    const qpt_Bytes stored = reader.take(size_t(count));
    bytes.fill(zeroByte);
    std::reverse_copy(stored.begin(), stored.end(), bytes.begin());
  }
};

void appendBlock(const qpt_Block& quantised, kbs_ByteArr& raw) {
  ByteString high, low;
  for (size_t k = 0; k < quantised.size(); ++k) {
    const int32_t value = quantised[zigZag[k]] + valueOffset;
    high.bytes[k] = uint8_t(value >> 8);
    low.bytes[k] = uint8_t(value);
  }
  raw.append(uint8_t(zeroByte + high.length())).append(uint8_t(zeroByte - low.length()));
  high.appendTo(raw);
  low.appendTo(raw);
}

qpt_Block readBlock(qpt_ByteReader& reader) {
  const qpt_Bytes header = reader.take(blockHeaderSize);
  ByteString high, low;
  high.read(reader, header[0] - zeroByte);
  low.read(reader, zeroByte - header[1]);
  qpt_Block quantised;
  for (size_t k = 0; k < quantised.size(); ++k)
    quantised[zigZag[k]] = (high.bytes[k] << 8 | low.bytes[k]) - valueOffset;
  return quantised;
}

void appendPlane(const kim_ByteImage& plane, const qpt_JpvParam& param, kbs_ByteArr& raw) {
  kbs_IntArr reciprocals;
  param.reciprocalTable(reciprocals);
  qpt_appendWord(raw, uint32_t(plane.width()));
  qpt_appendWord(raw, uint32_t(plane.height()));
  forEachBlock(plane, param, [&](const BlockSite& site) {
    qpt_Block block = qpt_forwardTransform(samplesAt(plane, site));
    const int32_t sum = block[0];
    block[0] -= site.predictedSum;
    quantise(block, reciprocals, site.downExp);
    appendBlock(block, raw);
    return sum;
  });
}

void readPlane(qpt_Bytes raw, const qpt_JpvParam& param, kim_ByteImage& plane) {
  qpt_ByteReader reader(raw);
  const int32_t width = reader.count();
  const int32_t height = reader.count();
  krt_require(std::max(width, height) <= qpt_MAX_CROP_SIDE);
  krt_require(blockHeaderSize * blocksAlong(width) * blocksAlong(height) <=
              int64_t(reader.rest().size()));
  plane.setSize(width, height);
  kbs_IntArr steps;
  param.stepTable(steps);
  forEachBlock(plane, param, [&](const BlockSite& site) {
    qpt_Block block = readBlock(reader);
    dequantise(block, steps, site.downExp);
    block[0] = int32_t(uint32_t(block[0]) + uint32_t(site.predictedSum));
    putSamples(qpt_inverseTransform(block), site, plane);
    return block[0];
  });
}

// Only the header of an image of 0 x 0 pixels consists of equal bytes.
qpt_Bytes decodeRaw(const kbs_ByteArr& in, kbs_ByteArr& raw) {
  qpt_huffmanDecode(in, raw, planeHeaderSize);
  return qpt_bytesOf(raw);
}

using Channel = uint8_t kbs_UV::*;

const kim_ByteImage& takeChannel(const kim_UVByteImage& image, Channel channel,
                                 kim_ByteImage& plane) {
  plane.setSize(image.width(), image.height());
  for (int32_t i = 0; i < image.size(); ++i) plane.data()[i] = image.data()[i].*channel;
  return plane;
}

void putChannel(const kim_ByteImage& plane, Channel channel, kim_UVByteImage& image) {
  krt_require(plane.width() == image.width() && plane.height() == image.height());
  for (int32_t i = 0; i < image.size(); ++i) image.data()[i].*channel = plane.data()[i];
}

}  // namespace

void qpt_Jpv::encodeImage(const kim_ByteImage& image, kbs_ByteArr& out) const {
  work_->raw.setSize(0);
  appendPlane(image, param, work_->raw);
  qpt_huffmanEncode(work_->raw, out);
}

void qpt_Jpv::decodeImage(const kbs_ByteArr& in, kim_ByteImage& image) const {
  readPlane(decodeRaw(in, work_->raw), param, image);
}

void qpt_Jpv::encodeChroma(const kim_UVByteImage& image, kbs_ByteArr& out) const {
  constexpr int32_t lengthSize = 4;
  auto& [raw, plane] = *work_;
  raw.setSize(lengthSize);
  appendPlane(takeChannel(image, &kbs_UV::u, plane), param, raw);
  qpt_putOffsetWord(raw.size() - lengthSize, raw.data(), 1);
  appendPlane(takeChannel(image, &kbs_UV::v, plane), param, raw);
  qpt_huffmanEncode(raw, out);
}

void qpt_Jpv::decodeChroma(const kbs_ByteArr& in, kim_UVByteImage& image) const {
  auto& [raw, plane] = *work_;
  qpt_ByteReader reader(decodeRaw(in, raw));
  const auto firstLength = uint32_t(reader.offsetWord());
  readPlane(reader.take(firstLength), param, plane);
  image.setSize(plane.width(), plane.height());
  putChannel(plane, &kbs_UV::u, image);
  readPlane(reader.rest(), param, plane);
  putChannel(plane, &kbs_UV::v, image);
}

void qpt_Jpv::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("param = ", param);
}
