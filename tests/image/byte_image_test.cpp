/*
 * Checks how grey byte images convert, calculate, travel through bitmaps and get drawn, and how
 * float images are drawn. The tests build tiny images with imageOf and compare the resulting bytes
 * with values worked out by hand. Recorder stands in for the drawing target: its pixels hold the
 * latest drawing, while its rects pile up over several drawings. A call inside EXPECT_FATAL has to
 * end in a fatal error.
 */
#include "image/byte_image.h"

#include "image/abs_phase_image.h"
#include "image/complex_image.h"
#include "image/int_image.h"
#include "image/rgb_byte_image.h"
#include "image/short_image.h"
#include "pixels.h"
#include "recorder.h"
#include "support/expect_fatal.h"

TEST(ByteImage, ConvertsWithoutClamping) {
  // Floats lose their fraction first and then keep the low eight bits: 300 becomes 300 - 256 = 44,
  // and -1.5 becomes -1, which is 255.
  kim_ByteImage grey(imageOf<kim_FloatImage>(6, 1, {300, 44.9f, -1.5f, 256, -0.5f, 1e20f}));
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{44, 44, 255, 0, 0, 0}));
  grey.assign(imageOf<kim_ComplexImage>(1, 1, {{3, 4}}));
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{5}));
  // Colours are weighted and rounded to the nearest byte: pure green gives 0.587 * 255 = 149.7,
  // hence 150, where cutting the fraction would give 149.
  grey.assign(imageOf<kim_RGBByteImage>(
      5, 1, {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {255, 255, 255}, {128, 128, 128}}));
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{76, 150, 29, 255, 128}));
  grey.assign(imageOf<kim_ShortImage>(1, 1, {300}));
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{44}));
  grey.assign(imageOf<kim_IntImage>(1, 1, {-1}));
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{255}));
  EXPECT_FATAL(grey.assign(kim_AbsPhaseImage(1, 1)));
  EXPECT_FATAL(grey.assign(kim_UVByteImage(1, 1)));
}

TEST(ByteImage, TakesPartsAndRangesOfOtherImages) {
  const auto complex = imageOf<kim_ComplexImage>(1, 1, {{3, 4}});
  const auto phase = imageOf<kim_AbsPhaseImage>(1, 1, {{10, kbs_Phase(16384)}});
  kim_ByteImage grey;
  // For 3 + 4i, parts 1, 2 and 3 are 3, 4 and the magnitude 5. The range 0 to 255 maps onto
  // itself, so the parts arrive unscaled.
  const struct {
    const kim_Image& image;
    int32_t part;
    int32_t expected;
  } cases[] = {{complex, 1, 3}, {complex, 2, 4}, {complex, 3, 5}, {phase, 2, 9}, {phase, 3, 10}};
  for (const auto& c : cases) {
    grey.assignComplex(c.image, c.part, 0, 255);
    EXPECT_NEAR(grey.data()[0], c.expected, 1) << c.part;
  }
  EXPECT_FATAL(grey.assignComplex(complex, 4, 0, 255));
  // The range is stretched over 0 to 255, so 0 lands on 127.5 and is cut to 127.
  grey.assignRange(imageOf<kim_ShortImage>(3, 1, {-100, 0, 100}), -100, 100);
  EXPECT_EQ(pixelsOf(grey), (std::vector<uint8_t>{0, 127, 255}));
}

TEST(ByteImage, ComputesModulo256) {
  // The auto parameter can be deduced only while each operation has a single overload in
  // kim_Image.
  const auto with = [](uint8_t pixel, auto operation, const kim_Image& other) {
    kim_ByteImage image = imageOf<kim_ByteImage>(1, 1, {pixel});
    (image.*operation)(other);
    return int(image.data()[0]);
  };
  const auto byte = [](uint8_t v) { return imageOf<kim_ByteImage>(1, 1, {v}); };
  const auto number = [](float v) { return imageOf<kim_FloatImage>(1, 1, {v}); };
  EXPECT_EQ(with(200, &kim_Image::add, byte(100)), 44);
  EXPECT_EQ(with(5, &kim_Image::subtract, byte(10)), 251);
  EXPECT_EQ(with(16, &kim_Image::multiply, byte(16)), 0);
  EXPECT_EQ(with(10, &kim_Image::add, number(2.9f)), 12);
  // The product 25.5 is cut, not the factor: a factor cut to 2 would give 20.
  EXPECT_EQ(with(10, &kim_Image::multiply, number(2.55f)), 25);
  EXPECT_EQ(with(3, &kim_Image::multiply, imageOf<kim_IntImage>(1, 1, {-1})), 253);
  EXPECT_FATAL(with(1, &kim_Image::add, kim_ByteImage()));  // fewer pixels
  EXPECT_FATAL(with(1, &kim_Image::add, kim_UVByteImage(1, 1)));
}

TEST(ByteImage, FillsBitmapsOfEveryType) {
  const kim_ByteImage grey = imageOf<kim_ByteImage>(3, 1, {255, 0, 128});
  // Five bits keep 255 as 31, which returns as 31 * 8 = 248. In 565 green has six bits and returns
  // as 252, so the weighted grey is 248 + 0.587 * 4 = 250.
  const struct {
    int32_t type;
    std::vector<uint32_t> pixels;
    std::vector<uint8_t> back;
  } cases[] = {
      {kgr_BIT_MASK, {1, 0, 1}, {255, 0, 255}},
      {kgr_BYTE_GRAY, {255, 0, 128}, {255, 0, 128}},
      {kgr_SHORT_555_RGB, {0x7FFF, 0, 16 << 10 | 16 << 5 | 16}, {248, 0, 128}},
      {kgr_SHORT_565_RGB, {0xFFFF, 0, 16 << 11 | 32 << 5 | 16}, {250, 0, 128}},
      {kgr_LONG_RGB, {0xFFFFFF, 0, 0x808080}, {255, 0, 128}},
      {kgr_LONG_ARGB, {0xFFFFFFFF, 0xFF000000, 0xFF808080}, {255, 0, 128}},
  };
  for (const auto& c : cases) {
    kgr_Bitmap bitmap;
    bitmap.create(c.type, 1, 1, 2);
    grey.toBitmap(bitmap);
    // For the 16-bit types only the low half of the pixel value is compared.
    const uint32_t mask = c.type == kgr_SHORT_555_RGB || c.type == kgr_SHORT_565_RGB ? 0xFFFF : ~0u;
    for (int32_t x = 0; x < 3; ++x) EXPECT_EQ(bitmap.pixel(x, 0) & mask, c.pixels[x]) << c.type;
    kim_ByteImage back;
    back.fromBitmap(bitmap);
    EXPECT_EQ(pixelsOf(back), c.back) << c.type;
  }
}

TEST(ByteImage, IsDrawnAsABitmap) {
  Recorder target;
  const kim_ByteImage grey = imageOf<kim_ByteImage>(4, 1, {1, 3, 5, 7});
  grey.draw(target, kts_Int2DVec(5, 6));
  EXPECT_EQ(target.pixels, pixelsOf(grey));
  // The rectangle is given by its corners but recorded with width and height. Two target pixels
  // share four source pixels, giving the means 2 and 6.
  grey.drawScaled(target, kts_IntRect(1, 2, 3, 3));
  EXPECT_EQ(target.pixels, (std::vector<uint8_t>{2, 6}));
  EXPECT_EQ(target.rects, (std::vector<std::vector<int32_t>>{{5, 6, 4, 1}, {1, 2, 2, 1}}));
  // An empty image or a target without width draws nothing, so the two earlier rectangles stay the
  // only ones.
  kim_ByteImage().drawScaled(target, 0, 0, 5, 5);
  grey.drawScaled(target, 0, 0, 0, 5);
  EXPECT_EQ(target.rects.size(), 2u);
}

TEST(FloatImage, IsDrawnFromBlackToWhite) {
  Recorder target;
  imageOf<kim_FloatImage>(3, 1, {0, 1, 2}).draw(target, 0, 0);
  EXPECT_EQ(target.pixels, (std::vector<uint8_t>{0, 127, 255}));
  // A flat image has no range to stretch and comes out black.
  imageOf<kim_FloatImage>(2, 1, {9, 9}).draw(target, 0, 0);
  EXPECT_EQ(target.pixels, (std::vector<uint8_t>{0, 0}));
  EXPECT_FATAL(kim_FloatImage(1, 1).drawScaled(target, 0, 0, 1, 1));
}
