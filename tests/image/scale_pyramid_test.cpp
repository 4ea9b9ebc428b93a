/*
 * Checks kim_ScalePyramid and kim_integralImages against plain loops and hand-worked sizes. Tests
 * load a seeded noise picture with start, choose a scale, and let resample read from the octave
 * image that the scale selects. So setScale must come before the size, step or octave is read. The
 * resampling and integral tests repeat their work at every vector level, across widths from less
 * than one vector to several.
 */
#include "image/scale_pyramid.h"

#include <gtest/gtest.h>

#include <random>

#include "image/integral.h"
#include "support/vector_levels.h"

namespace {

kim_ByteImage noise(int32_t width, int32_t height) {
  // Seeding with the width makes each picture repeatable, so a failure at a given width comes back
  // on the next run.
  std::mt19937 random(width);
  kim_ByteImage image(width, height);
  // About a third of the pixels are forced to 0 or 255, so the arithmetic meets its extremes
  // often.
  for (int32_t i = 0; i < image.size(); ++i)
    image.data()[i] = uint8_t(random() % 3 ? random() : random() % 2 * 255);
  return image;
}

// Positions are 16.16 fixed point: the upper half picks the pixel, the lower half weighs it
// against the next one. Beyond the last column or row the last pixel is repeated.
uint8_t plainSample(const kim_ByteImage& image, uint32_t x, uint32_t y) {
  const auto pixel = [&](int32_t column, int32_t row) {
    return image(std::min(column, image.width() - 1), std::min(row, image.height() - 1));
  };
  // The shifts are split to stay within 32 bits: 255 * 65536 >> 10 is 16320, and 16320 * 65536 >>
  // 22 is 255 again.
  const auto column = [&](int32_t at) {
    return (pixel(at, y >> 16) * (65536 - y % 65536) + pixel(at, (y >> 16) + 1) * (y % 65536)) >>
           10;
  };
  return uint8_t((column(x >> 16) * (65536 - x % 65536) + column((x >> 16) + 1) * (x % 65536)) >>
                 22);
}

TEST(ScalePyramid, ResamplesAsThePlainLoopDoes) {
  atEveryVectorLevel([] {
    for (const int32_t width : {1, 7, 16, 17, 33, 34, 150}) {
      kim_ScalePyramid pyramid;
      pyramid.start(noise(width, 23));
      for (const float scale : {0.3f, 0.9995f, 1.0f, 1.1f, 1.5f, 1.99f, 2.0f, 2.01f, 4.0f, 7.7f}) {
        pyramid.setScale(scale);
        kim_ByteImage scaled;
        // Asks for a border of two columns and one row filled with 128, hence the shifted
        // coordinates in the comparison below.
        pyramid.resample(scaled, 2, 1, 128);
        for (int32_t y = -1; y <= pyramid.height(); ++y)
          for (int32_t x = -2; x < pyramid.width() + 2; ++x) {
            const bool inside = x >= 0 && y >= 0 && x < pyramid.width() && y < pyramid.height();
            const uint32_t step = pyramid.step();
            ASSERT_EQ(scaled(x + 2, y + 1),
                      inside ? plainSample(pyramid.octaveImage(), x * step, y * step) : 128)
                << width << " at " << scale;
          }
      }
    }
  });
}

TEST(ScalePyramid, HalvesAboveEachPowerOfTwoUntilNoPixelIsLeft) {
  // Exactly 2 still reads the full picture, 2.01 the first halving, and 5 the second, since 5 / 2
  // = 2.5 is still above 2. The huge scale stops at octave 6, because 61 rows shrink to 30, 15, 7,
  // 3, 1 and 0.
  const struct {
    float scale;
    int32_t octave, width, height;
  } cases[] = {
      {1, 0, 99, 60}, {2, 0, 49, 30}, {2.01f, 1, 49, 29}, {5, 2, 19, 11}, {1e30f, 6, 0, 0}};
  kim_ScalePyramid pyramid;
  pyramid.start(noise(100, 61));
  for (const auto& expected : cases) {
    pyramid.setScale(expected.scale);
    EXPECT_EQ(pyramid.octave(), expected.octave);
    EXPECT_EQ(pyramid.width(), expected.width);
    EXPECT_EQ(pyramid.height(), expected.height);
  }
}

TEST(ScalePyramid, AnEnlargedPictureComesBackUnchanged) {
  const kim_ByteImage picture = noise(9, 5);
  kim_ScalePyramid pyramid;
  pyramid.start(picture);
  pyramid.enlargeFor(0.9f);
  EXPECT_EQ(pyramid.octave(), -1);
  EXPECT_EQ(pyramid.octaveImage()(1, 0), (picture(0, 0) + picture(1, 0) + 1) / 2);
  // The last enlarged pixel repeats the last original one, as it has no further neighbour to be
  // averaged with.
  EXPECT_EQ(pyramid.octaveImage()(17, 9), picture(8, 4));
  pyramid.setScale(1.2f);
  EXPECT_TRUE(pyramid.octaveImage().equal(picture));
}

TEST(ScalePyramid, LeavesOutWhatWouldBeTooLarge) {
  constexpr float tiny = 0.0001f;
  kim_ScalePyramid pyramid;
  pyramid.start(noise(9, 5));
  pyramid.enlargeFor(tiny);
  EXPECT_EQ(pyramid.octave(), 0);
  kim_ByteImage scaled;
  // A result that would be too large comes out as 0 by 0, without even its border. At 0.5 the
  // expected size includes one border pixel on each side.
  for (const auto& [scale, width, height] : {std::tuple(tiny, 0, 0), {0.5f, 19, 11}}) {
    pyramid.setScale(scale);
    pyramid.resample(scaled, 1, 1);
    EXPECT_EQ(std::pair(scaled.width(), scaled.height()), std::pair(width, height));
  }
}

TEST(IntegralImage, FourCornersGiveEachPixelAndItsSquare) {
  atEveryVectorLevel([] {
    for (const int32_t width : {0, 5, 8, 43}) {
      const kim_ByteImage image = noise(width, 6);
      kim_IntImage sums, squares;
      kim_integralImages(image, sums, squares);
      ASSERT_EQ(sums.width(), width + 1);
      ASSERT_GE(sums.capacity(), sums.size() + kim_INTEGRAL_SPARE);
      for (int32_t y = 0; y < 6; ++y)
        for (int32_t x = 0; x < width; ++x) {
          const auto box = [=](const kim_IntImage& of) {
            return of(x + 1, y + 1) - of(x, y + 1) - of(x + 1, y) + of(x, y);
          };
          // The tables have one extra row and column of zeros, so the box formula needs no special
          // case at the left and top edges.
          ASSERT_EQ(sums(x, 0) | sums(0, y) | squares(x, 0) | squares(0, y), 0);
          ASSERT_EQ(box(sums), image(x, y));
          ASSERT_EQ(box(squares), image(x, y) * image(x, y));
        }
    }
  });
}

}  // namespace
