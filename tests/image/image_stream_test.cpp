/*
 * Checks the stored forms of images: block coding, the binary and text layouts, older versions and
 * damaged input. The helpers written and readBack carry an object through a memory stream in a
 * given mode, so a test can compare exact bytes or a whole round trip. Binary input is put
 * together from the shared class header and a body spelled out in the test. Input whose sizes
 * don't fit its data must end in a fatal error.
 */
#include "image/block_coder.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "support/expect_fatal.h"

using Bytes = std::vector<uint8_t>;

static Bytes written(const kbs_Object& object, int32_t mode) {
  ksm_MemOutStream out(mode);
  object.write(out);
  return Bytes(out.data(), out.data() + out.size());
}

template <class Image>
static Image readBack(const Bytes& bytes, int32_t mode) {
  ksm_MemInStream in(bytes.data(), bytes.size(), mode);
  Image image;
  image.read(in);
  return image;
}

static const Bytes header = {0, 3, 0x05, 0x40, 0, 0};

// The left operand is taken by value, so appending leaves the shared header unchanged.
static Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

TEST(ImageStream, CodesGreyBlocks) {
  // A block covers up to 4 x 4 pixels and stores the bits per pixel, the smallest pixel and then
  // the differences, first pixel in the highest bits. For 10, 12, 11, 13 the differences 0, 2, 1,
  // 3 take two bits each: 00 10 01 11 is 0x27. Equal pixels need no bits, so {0, 77} is complete.
  const struct {
    int32_t width, height;
    Bytes pixels;
    Bytes code;
  } cases[] = {
      {2, 2, {10, 12, 11, 13}, {2, 10, 0x27}},
      {1, 1, {77}, {0, 77}},
      {3, 1, {0, 255, 128}, {8, 0, 0, 0xFF, 0x80}},
      {5, 1, {1, 1, 1, 1, 9}, {0, 1, 0, 9}},
      {0, 0, {}, {}},
  };
  for (const auto& c : cases) {
    const auto image = imageOf<kim_ByteImage>(c.width, c.height, c.pixels);
    // After the version come the compression type, width and height in two bytes each, and the
    // code length in four, low byte first.
    const Bytes body =
        Bytes{101, 0, 0, 0, 2, uint8_t(c.width), 0, uint8_t(c.height), 0, uint8_t(c.code.size()),
              0,   0, 0} +
        c.code;
    EXPECT_EQ(written(image, ksm_BINARY), header + body);
    EXPECT_TRUE(readBack<kim_ByteImage>(header + body, ksm_BINARY) == image);
  }
}

TEST(ImageStream, BlocksLoseNothing) {
  // Sides from 1 to 9 cover cut blocks, full ones and two full blocks with a remainder.
  for (int32_t height = 1; height < 10; ++height)
    for (int32_t width = 1; width < 10; ++width)
      for (int32_t bits = 1; bits <= 8; ++bits) {
        kim_ByteImage image = noisePicture(width, height, uint32_t(bits));
        // Leaves values below 2 to the power of bits: with bits = 3 the shift is 5 and the largest
        // value 7.
        for (int32_t i = 0; i < image.size(); ++i) image.data()[i] >>= 8 - bits;
        krt_TmplArr<uint8_t> code;
        kim_encodeBlocks(image.data(), width, height, code);
        kim_ByteImage decoded(width, height);
        kim_decodeBlocks(code, decoded.data(), width, height);
        ASSERT_EQ(pixelsOf(decoded), pixelsOf(image));
      }
  krt_TmplArr<uint8_t> code;
  kim_ByteImage image = noisePicture(9, 8);
  kim_encodeBlocks(image.data(), 9, 8, code);
  // One missing byte at the end must be noticed, not read past.
  code.setSize(code.size() - 1);
  EXPECT_FATAL(kim_decodeBlocks(code, image.data(), 9, 8));
}

TEST(ImageStream, ImagesComeBackInEveryForm) {
  kim_ByteImage raw = noisePicture(7, 5);
  raw.compressionType = kim_UNCOMPRESSED;
  const kim_FloatImage floats = imageOf<kim_FloatImage>(1, 2, {0.5f, -3});
  const kim_UVByteImage chroma = imageOf<kim_UVByteImage>(2, 1, {{1, 2}, {128, 255}});
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY, ksm_BINARY_5}) {
    const kim_ByteImage back = readBack<kim_ByteImage>(written(raw, mode), mode);
    EXPECT_TRUE(back == raw);
    // The compression type has to survive as well, so it is checked apart from the pixels.
    EXPECT_EQ(back.compressionType, kim_UNCOMPRESSED);
    EXPECT_TRUE(readBack<kim_FloatImage>(written(floats, mode), mode) == floats);
    EXPECT_TRUE(readBack<kim_UVByteImage>(written(chroma, mode), mode) == chroma);
  }
  const kim_ByteImage wide = noisePicture(40000, 1);  // too wide for blocks
  EXPECT_TRUE(readBack<kim_ByteImage>(written(wide, ksm_BINARY), ksm_BINARY) == wide);
  const Bytes picture = written(raw, ksm_PGM);
  EXPECT_TRUE(readBack<kim_ByteImage>(picture, ksm_PGM) == raw);
}

TEST(ImageStream, TextFormsLookLikeThis) {
  const auto text = [](const kbs_Object& object) {
    const Bytes bytes = written(object, ksm_TEXT);
    return std::string(bytes.begin(), bytes.end());
  };
  // Spaces and line ends count in these comparisons, including the space after the last grey
  // value.
  EXPECT_EQ(text(imageOf<kim_ByteImage>(2, 1, {1, 255})),
            "kim_ByteImage kim_ByteImage version = 1.01\ncompression type = kim_4x4_PATCH\n"
            "width = 2\nheight = 1\n1 255 \n");
  EXPECT_EQ(text(imageOf<kim_FloatImage>(2, 2, {1, 2.5f, 3, 4})),
            "kim_FloatImage 1.00 width = 2\nheight = 2\n1, 2.5\n3, 4\n");
  EXPECT_EQ(text(imageOf<kim_UVByteImage>(2, 1, {{1, 2}, {3, 4}})),
            "kim_UVByteImage 1.00 width = 2\nheight = 1\n[u = 1, v = 2], [u = 3, v = 4]\n");
}

TEST(ImageStream, OldFormsAreRead) {
  kim_ByteImage image;
  // Version 1.00 has no compression type, and numbers outside a byte wrap: 300 gives 44 and -1
  // gives 255.
  image.readFromString(
      "kim_ByteImage kim_ByteImage version = 1.00\nwidth = 2\nheight = 1\n300 -1 \n");
  EXPECT_EQ(pixelsOf(image), (Bytes{44, 255}));
  // In version 100 the sizes follow the version directly, in four bytes each.
  const Bytes raw = header + Bytes{100, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0, 7, 8};
  EXPECT_EQ(pixelsOf(readBack<kim_ByteImage>(raw, ksm_BINARY)), (Bytes{7, 8}));
  // The header names family, module and class; a short version and the blocks follow.
  const Bytes blocks = {2, 0, 0, 0, 0, 4, 0, 5, 0, 100, 0, 2, 2, 0, 1, 0, 3, 0, 0, 0, 1, 7, 0x40};
  // The code {1, 7, 0x40} has one bit per pixel and the smallest value 7; the leading bits 0 and 1
  // give 7 and 8.
  EXPECT_EQ(pixelsOf(readBack<kim_ByteImage>(blocks, ksm_DETECT)), (Bytes{7, 8}));
}

TEST(ImageStream, LyingSizesAreFatalAtOnce) {
  const Bytes large = {0x30, 0x75, 0, 0, 0x30, 0x75, 0, 0, 1, 2, 3, 4};  // 30000 x 30000
  EXPECT_FATAL(readBack<kim_ByteImage>(header + Bytes{101, 0, 0, 0, 1} + large, ksm_BINARY));
  // The picture would need 7500 * 7500 blocks of at least two bytes each, but the code is two
  // bytes long.
  EXPECT_FATAL(readBack<kim_ByteImage>(
      header + Bytes{101, 0, 0, 0, 2, 0x30, 0x75, 0x30, 0x75, 2, 0, 0, 0, 0, 1}, ksm_BINARY));
  EXPECT_FATAL(readBack<kim_ByteImage>(
      header + Bytes{101, 0, 0, 0, 2, 1, 0, 1, 0, 3, 0, 0, 0, 9, 1, 1}, ksm_BINARY));  // 9 bits
  kim_FloatImage image;
  EXPECT_FATAL(image.readFromString("kim_FloatImage 1.00 width = 30000 height = 30000 1, 2"));
  // The product of the sizes is 1 and one number follows, so only a check of each side's sign
  // catches this.
  EXPECT_FATAL(image.readFromString("kim_FloatImage 1.00 width = -1 height = -1 1"));
  EXPECT_FATAL(image.readFromString("kim_FloatImage 1.5 width = 1 height = 1 1"));
}
