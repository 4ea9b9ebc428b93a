/*
 * Tests colour images: arithmetic, conversion to and from luminance with chroma pairs, bitmaps,
 * storage, scaling, sampling and drawing. Small tables give expected pixels, and the vector loops
 * are compared with the formulas for single pixels or with the plain scaling rules. Helpers make
 * random colours and pass objects through memory streams, so that a written image can be read back
 * and compared. The last test hands scaled and converted results to expectBits at each vector
 * level.
 */
#include "image/rgb_byte_image.h"

#include "image/colour_convert.h"
#include "image/colour_scaling.h"
#include "image/segm_lc_byte_image.h"
#include "image/yuv.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "pixels.h"
#include "recorder.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/vector_levels.h"
#include "tensor/float2d_alt.h"

using Pixels = std::vector<kbs_RGB>;

// Found by the test framework when a comparison fails. The casts to int matter, as a stream would
// print bytes as characters.
static void PrintTo(const kbs_RGB& p, std::ostream* out) {
  *out << "(" << int(p.r) << ", " << int(p.g) << ", " << int(p.b) << ")";
}
static void PrintTo(const kbs_UV& p, std::ostream* out) {
  *out << "(" << int(p.u) << ", " << int(p.v) << ")";
}

static kim_RGBByteImage randomColours(int32_t width, int32_t height) {
  kim_RGBByteImage image(width, height);
  const kim_ByteImage bytes = randomGrey(3 * width, height);
  // Fills the colours as one run of bytes from the first r on, which relies on pixels of three
  // bytes without gaps in between.
  std::copy_n(bytes.data(), bytes.size(), &image.data()->r);
  return image;
}

TEST(RGBByteImage, ConvertsAndComputes) {
  kim_RGBByteImage image(imageOf<kim_ByteImage>(1, 1, {200}));
  EXPECT_EQ(pixelsOf(image), (Pixels{{200, 200, 200}}));
  EXPECT_FATAL(image.assign(kim_FloatImage(1, 1)));
  image = imageOf<kim_RGBByteImage>(1, 1, {{200, 100, 0}});
  image.add(imageOf<kim_RGBByteImage>(1, 1, {{100, 100, 255}}));
  // Sums stop at 255 (200 + 100) and differences below at 0 (200 - 201); neither wraps around.
  EXPECT_EQ(pixelsOf(image), (Pixels{{255, 200, 255}}));
  image.subtract(imageOf<kim_RGBByteImage>(1, 1, {{100, 201, 255}}));
  EXPECT_EQ(pixelsOf(image), (Pixels{{155, 0, 0}}));
  EXPECT_FATAL(image.add(kim_ByteImage(1, 1)));
  EXPECT_FATAL(image.add(kim_RGBByteImage()));  // fewer pixels
  EXPECT_FATAL(image.multiply(image));
  EXPECT_FATAL(image.copy(0, 0, kim_ByteImage(1, 1)));
  // An empty image is accepted although its type is not: there is nothing to copy.
  image.copy(0, 0, kim_ByteImage());
  EXPECT_EQ(pixelsOf(image), (Pixels{{155, 0, 0}}));
}

TEST(RGBByteImage, BecomesLuminanceAndChrominance) {
  // Grey keeps its value and gets the neutral pair 128, 128. Red and green drive v to the two ends
  // of a byte, 255 and 0.
  const struct {
    kbs_RGB colour;
    int y, u, v;
  } cases[] = {{{255, 0, 0}, 76, 91, 255},   {{0, 255, 0}, 150, 55, 0},
               {{0, 0, 255}, 29, 239, 102},  {{255, 255, 0}, 226, 17, 153},
               {{0, 255, 255}, 179, 165, 0}, {{200, 100, 50}, 124, 92, 195},
               {{7, 7, 7}, 7, 128, 128}};
  for (const auto& c : cases) {
    const kim_SegmLCByteImage image(imageOf<kim_RGBByteImage>(1, 1, {c.colour}));
    EXPECT_EQ(pixelsOf(image.y()), (std::vector<uint8_t>{uint8_t(c.y)}));
    EXPECT_EQ(pixelsOf(image.uv()), (std::vector<kbs_UV>{{uint8_t(c.u), uint8_t(c.v)}}));
  }
}

TEST(RGBByteImage, ComesFromLuminanceAndChrominance) {
  // The neutral pair gives grey. A v above 128 raises red and lowers green: 100 with v = 200
  // becomes 182, 58, 100. The second and third cases reach the limits 255 and 0.
  const struct {
    uint8_t y;
    kbs_UV pair;
    kbs_RGB colour;
  } cases[] = {{128, {128, 128}, {128, 128, 128}},
               {255, {128, 255}, {255, 182, 255}},
               {0, {0, 128}, {0, 51, 0}},
               {100, {128, 200}, {182, 58, 100}}};
  for (const auto& c : cases) {
    kim_SegmLCByteImage image;
    image.setImages(krt_new<kim_ByteImage>(imageOf<kim_ByteImage>(1, 1, {c.y})),
                    krt_new<kim_UVByteImage>(imageOf<kim_UVByteImage>(1, 1, {c.pair})));
    EXPECT_EQ(pixelsOf(kim_RGBByteImage(image)), Pixels{c.colour});
  }
}

// Every colour and every pair, in rows of all lengths.
TEST(RGBByteImage, FastConversionsFollowTheFormulas) {
  atEveryVectorLevel([] {
    std::vector<kbs_RGB> colours(256 * 16), back(colours.size());
    std::vector<uint8_t> grey(colours.size());
    std::vector<kbs_UV> pairs(colours.size());
    // Red, sixteen bands of green and 4096 pixels per band walk through the colour cube; green is
    // 16 * part + i / 256 and blue the low byte of i.
    for (int32_t r = 0; r < 256; ++r)
      for (int32_t part = 0; part < 16; ++part) {
        for (int32_t i = 0; i < 256 * 16; ++i)
          colours[i] = {uint8_t(r), uint8_t(16 * part + i / 256), uint8_t(i)};
        // Lengths run from 4096 down to 4081, so the loops end with sixteen different remainders.
        const int32_t count = 256 * 16 - part;
        kim_fromRGB(colours.data(), grey.data(), pairs.data(), count);
        for (int32_t i = 0; i < count; ++i) {
          if (grey[i] == kim_grey(colours[i]) && pairs[i] == kim_chroma(colours[i])) continue;
          FAIL() << testing::PrintToString(colours[i]);
        }
        // The buffers are refilled only after the check above, since grey and pairs hold its
        // results until then.
        for (int32_t i = 0; i < count; ++i) {  // the same bytes as luminance and a pair
          grey[i] = colours[i].r;
          pairs[i] = {colours[i].g, colours[i].b};
        }
        kim_toRGB(grey.data(), pairs.data(), back.data(), count);
        for (int32_t i = 0; i < count; ++i)
          if (back[i] != kim_colour(grey[i], kim_ChromaShift(pairs[i])))
            FAIL() << int(grey[i]) << testing::PrintToString(pairs[i]);
      }
  });
}

TEST(RGBByteImage, FillsBitmaps) {
  const auto image = imageOf<kim_RGBByteImage>(3, 1, {{255, 255, 255}, {255, 0, 0}, {16, 32, 48}});
  // For 565, (16, 32, 48) is cut to 2, 8 and 6, which pack to 0x1000 + 0x100 + 6 = 0x1106. Coming
  // back, the lost low bits are 0, so 255 returns as 248 or 252.
  const struct {
    int32_t type;
    std::vector<uint32_t> pixels;
    Pixels back;
  } cases[] = {
      {kgr_BYTE_GRAY, {255, 76, 29}, {{255, 255, 255}, {76, 76, 76}, {29, 29, 29}}},
      {kgr_SHORT_555_RGB, {0x7FFF, 0x7C00, 0x886}, {{248, 248, 248}, {248, 0, 0}, {16, 32, 48}}},
      {kgr_SHORT_565_RGB, {0xFFFF, 0xF800, 0x1106}, {{248, 252, 248}, {248, 0, 0}, {16, 32, 48}}},
      {kgr_LONG_RGB, {0xFFFFFF, 0xFF0000, 0x102030}, pixelsOf(image)},
      {kgr_LONG_ARGB, {0xFFFFFF, 0xFF0000, 0x102030}, pixelsOf(image)},
  };
  for (const auto& c : cases) {
    kgr_Bitmap bitmap;
    // Made with the wrong size on purpose of the check: toBitmap has to give it 3 x 1 pixels and
    // leave the alignment as it is.
    bitmap.create(c.type, 1, 1, 3);
    image.toBitmap(bitmap);
    EXPECT_EQ(bitmap.alignmentExponent, 3);
    // For 16-bit types just the low half of the value is compared.
    const uint32_t mask = kgr_bitsPerPixel(c.type) == 16 ? 0xFFFF : ~0u;
    for (int32_t x = 0; x < 3; ++x) EXPECT_EQ(bitmap.pixel(x, 0) & mask, c.pixels[x]) << c.type;
    kim_RGBByteImage back;
    back.fromBitmap(bitmap);
    EXPECT_EQ(pixelsOf(back), c.back) << c.type;
  }
  kgr_Bitmap mask;
  mask.create(kgr_BIT_MASK, 10, 1, 2);
  EXPECT_FATAL(image.toBitmap(mask));
  // The highest bit is the leftmost pixel: 0xA0 sets columns 0 and 2, and 0xC0 sets columns 8 and
  // 9. A mask can be read, though not written.
  mask.row(0)[0] = 0xA0;
  mask.row(0)[1] = 0xC0;
  kim_RGBByteImage back;
  back.fromBitmap(mask);
  for (int32_t x = 0; x < 10; ++x)
    EXPECT_EQ(back(x, 0).g, x == 0 || x == 2 || x >= 8 ? 255 : 0) << x;
}

static std::string written(const kbs_Object& object, int32_t mode) {
  ksm_MemOutStream out(mode);
  object.write(out);
  // The size is passed along because binary output contains zero bytes, at which a plain C string
  // would end.
  return {reinterpret_cast<const char*>(out.data()), size_t(out.size())};
}

template <class Image>
static Image readBack(const std::string& bytes, int32_t mode) {
  ksm_MemInStream in(bytes.data(), bytes.size(), mode);
  Image image;
  image.read(in);
  return image;
}

TEST(RGBByteImage, IsStored) {
  const auto image = imageOf<kim_RGBByteImage>(2, 1, {{1, 2, 3}, {4, 5, 6}});
  EXPECT_EQ(written(image, ksm_TEXT),
            "kim_RGBByteImage 1.00 width = 2\nheight = 1\n"
            "[r = 1, g = 2, b = 3], [r = 4, g = 5, b = 6]\n");
  // After six leading bytes come three little-endian numbers, 100 for version 1.00, then width and
  // height, and then three bytes per pixel: 6 + 12 + 6 = 24. The length is given because of the
  // zeros inside.
  EXPECT_EQ(written(image, ksm_BINARY),
            std::string("\0\3\x13\x40\0\0d\0\0\0\2\0\0\0\1\0\0\0\1\2\3\4\5\6", 24));
  const kim_RGBByteImage colours = randomColours(5, 4);
  for (int32_t mode : {ksm_TEXT, ksm_BINARY, ksm_TIFF, ksm_BMP, ksm_PPM})
    EXPECT_TRUE(readBack<kim_RGBByteImage>(written(colours, mode), mode) == colours) << mode;
  EXPECT_FATAL(written(colours, ksm_PGM));
  const std::string grey = written(randomGrey(3, 2), ksm_PGM);
  // A grey file fills all three channels, so looking at blue is enough here.
  EXPECT_EQ(readBack<kim_RGBByteImage>(grey, ksm_PGM)(2, 1).b, randomGrey(3, 2)(2, 1));
  // A version newer than the 1.00 written above is refused.
  EXPECT_FATAL(readBack<kim_RGBByteImage>("kim_RGBByteImage 1.01 width = 0\nheight = 0\n", 2));
  const int32_t huge[] = {100, 65536, 65536};  // no pixels, were the product cut to 32 bits
  // The same six leading bytes as in the binary form above, followed by version, width and height.
  EXPECT_FATAL(readBack<kim_RGBByteImage>(
      std::string("\0\3\x13\x40\0\0", 6) + std::string(reinterpret_cast<const char*>(huge), 12),
      ksm_BINARY));
}

TEST(RGBByteImage, Scales) {
  const auto row = [](const std::vector<uint8_t>& values) {
    return kim_RGBByteImage(imageOf<kim_ByteImage>(int32_t(values.size()), 1, values));
  };
  const struct {
    std::vector<uint8_t> from, to;
    // The right edge of the source part that is shown. In the last case 11 columns lose 1 and then
    // 2 while being halved, which leaves 8.
    int32_t shown;
  } cases[] = {
      {{0, 255}, {0, 127, 255}, 2},
      {{101, 101}, {101, 100, 101}, 2},  // each product is cut
      {{9}, {9, 9, 9}, 1},
      {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}, {3, 7}, 8},
  };
  kim_RGBByteImage image;
  for (const auto& c : cases) {
    EXPECT_EQ(image.scale(row(c.from), int32_t(c.to.size()), 1).vecMax, kts_Int2DVec(c.shown, 1));
    EXPECT_EQ(pixelsOf(image), pixelsOf(row(c.to)));
  }
  const kim_RGBByteImage source = randomColours(40, 30);
  EXPECT_EQ(image.scale(source, kts_IntRect(2, 3, 2, 9), 4, 4).vecMax, kts_Int2DVec(2, 9));
  // An empty section empties a colour image, whereas a grey one gets the wanted size filled with
  // 0.
  EXPECT_EQ(image.width(), 0);
  image.scale(source, 0, 4);
  EXPECT_EQ(image.height(), 0);
  EXPECT_FATAL(image.scale(kim_ByteImage(2, 2), 1, 1));
}

TEST(RGBByteImage, FastRowsEqualPlainOnes) {
  atEveryVectorLevel([] {
    const auto compare = [](auto rules, const auto& a, const auto& b) {
      using Rules = decltype(rules);
      using Pixel = typename Rules::Pixel;
      using Plain = kim_ScalingRules<Rules, Pixel>;
      constexpr int32_t channels = Rules::channels;
      // Lets pixels of two or three channels be compared byte by byte.
      const auto bytes = [](auto& pixels) { return Rules::bytes(pixels.data()); };
      // Halving columns reads 2 · count pixels, at most 198 of the 200 in a row.
      for (int32_t count = 0; count < 100; ++count) {
        std::vector<Pixel> fast(count), plain(count);
        Rules::halveColumns(a.data(), fast.data(), count);
        Plain::halveColumns(a.data(), plain.data(), count);
        ASSERT_EQ(fast, plain) << count;
        Rules::halveRows(a.data(), b.data(), fast.data(), count);
        Plain::halveRows(a.data(), b.data(), plain.data(), count);
        ASSERT_EQ(fast, plain) << count;
        kim_LineArr<float> mixed(channels * count);
        for (const int32_t width : {4, 19, 73}) {  // for each kind of wide loop
          if (2 * count <= width) continue;        // would be halved
          // This table counts in pixels and serves the check; the one passed to mixColumns is
          // built for the number of channels.
          const kim_AxisTable axis(width, count);
          Rules::mixColumns(a.data(), width, kim_AxisTable(width, count, channels), mixed.data());
          for (int32_t i = 0; i < channels * count; ++i) {
            // i / channels is the pixel and i % channels its channel; the same channel of the next
            // pixel lies channels bytes further on.
            const uint8_t* first = bytes(a) + channels * axis.first[i / channels] + i % channels;
            const float left = float(first[0]) * (1 - axis.weight[i / channels]);
            const float right = float(first[channels]) * axis.weight[i / channels];
            // Three-channel rules cut both products before adding them, while pairs add the full
            // floats. Comparing them alike would fail on values such as 50.5 + 50.5.
            ASSERT_EQ(mixed[i],
                      channels == 3 ? std::trunc(left) + std::trunc(right) : left + right);
          }
        }
        const int32_t half = count / 2;
        // The two halves of mixed stand in for two rows, so half is the longest row both can fill.
        const float* other = mixed.data() + channels * half;
        Rules::mixRows(mixed.data(), other, 0.3f, 0.7f, fast.data(), half);
        for (int32_t i = 0; i < channels * half; ++i)
          ASSERT_EQ(bytes(fast)[i], uint8_t(mixed[i] * 0.3f + other[i] * 0.7f));
      }
    };
    const kim_RGBByteImage colours = randomColours(200, 2);
    // With two rows, row(2) is the end of the pixels, so this takes the second row.
    compare(kim_RGBScaling(), pixelsOf(colours), Pixels(colours.row(1), colours.row(2)));
    const auto pairs = pixelsOf(kim_SegmLCByteImage(colours).uv());
    compare(kim_UVScaling(), pairs, std::vector<kbs_UV>(pairs.rbegin(), pairs.rend()));
  });
}

TEST(RGBByteImage, SamplesLikeItsChannels) {
  const kim_RGBByteImage source = randomColours(20, 15);
  kts_Float2DAlt map;
  map.initRotation(0.4f, {9, 8});
  kim_RGBByteImage image;
  image.sampleAffine(source, map, 30, 25);
  kim_ByteImage green(20, 15);
  // Green alone goes through the grey sampler, which must give the same bytes as the middle
  // channel of the colours.
  for (int32_t i = 0; i < source.size(); ++i) green.data()[i] = source.data()[i].g;
  kim_ByteImage expected;
  expected.sampleAffine(green, map, 30, 25);
  for (int32_t i = 0; i < image.size(); ++i) ASSERT_EQ(image.data()[i].g, expected.data()[i]) << i;
  expectBits("image colours sampled", &image.data()->r, 3 * image.size());

  kim_RGBByteImage self(source);
  // Sampling in place has to read the source as it was, although the result has another size.
  self.sampleAffine(self, map, 30, 25);
  EXPECT_TRUE(self == image);
  self.sampleAffine(green, map, 30, 25);
  EXPECT_TRUE(self == kim_RGBByteImage(expected));
  // An empty source still gives the wanted size, in black.
  self.sampleAffine(kim_RGBByteImage(), map, 2, 1);
  EXPECT_EQ(pixelsOf(self), Pixels(2));
}

TEST(RGBByteImage, IsDrawn) {
  Recorder target;
  const auto image = imageOf<kim_RGBByteImage>(4, 1, {{1, 2, 3}, {3, 4, 5}, {9, 9, 9}, {9, 9, 9}});
  image.draw(target);
  EXPECT_EQ(target.last.pixel(0, 0), 0x010203u);
  // Four columns are halved to two: (1 + 3 + 1) >> 1 is 2, and likewise 3 and 4 for the other
  // channels.
  image.drawScaled(target, kts_IntRect(5, 5, 7, 6));
  EXPECT_EQ(target.last.pixel(0, 0), 0x020304u);
  kim_SegmLCByteImage(imageOf<kim_ByteImage>(1, 1, {7})).draw(target, kts_Int2DVec(3, 4));
  EXPECT_EQ(target.last.pixel(0, 0), 0x070707u);
  // Draws nothing, so the list below has three rectangles for four images.
  kim_RGBByteImage().draw(target);
  EXPECT_EQ(target.rects,
            (std::vector<std::vector<int32_t>>{{0, 0, 4, 1}, {5, 5, 2, 1}, {3, 4, 1, 1}}));
}

TEST(RGBByteImage, Fingerprints) {
  atEveryVectorLevel([] {
    const kim_RGBByteImage source = randomColours(160, 120);
    kim_RGBByteImage image;
    // 160 is halved to 80 and 120 to 60 before both are mixed down, so the bits cover halving and
    // mixing.
    image.scale(source, 63, 47);
    expectBits("image colours scaled", &image.data()->r, 3 * image.size());
    const kim_SegmLCByteImage planes(source);
    expectBits("image colours as luminance", planes.y().data(), planes.y().size());
    expectBits("image colours as chrominance", &planes.uv().data()->u, 2 * planes.uv().size());
    kim_SegmLCByteImage scaled;
    scaled.scale(planes, 63, 47);
    // Turned back into colours after scaling, so that one result depends on both planes.
    image.assign(scaled);
    expectBits("image chrominance scaled, as colours", &image.data()->r, 3 * image.size());
  });
}
