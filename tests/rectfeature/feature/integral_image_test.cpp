/*
 * Checks the bordered integral image against sums taken pixel by pixel, then its answers to an
 * empty picture and to borders that can't be used.
 */
#include "rectfeature/feature/integral_image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "support/expect_fatal.h"
#include "support/pictures.h"

namespace {

TEST(RectIntegralImage, SumsThePictureWithItsEdgesRepeated) {
  std::mt19937 random(1);
  kim_IntImage integral;
  const struct {
    int32_t width, height, borderX, borderY;
  } cases[] = {{37, 5, 0, 0}, {1, 1, 1, 1}, {19, 4, 3, 0}, {3, 6, 0, 2}, {20, 3, 22, 4}};
  for (const auto& [width, height, borderX, borderY] : cases) {
    const kim_ByteImage source = noisePicture(width, height, random);
    krf_integralImageBordered(source, integral, borderX, borderY);
    ASSERT_EQ(integral.width(), width + 2 * borderX);
    ASSERT_EQ(integral.height(), height + 2 * borderY);
    for (int32_t y = 0; y < integral.height(); ++y) {
      int32_t sum = 0;
      for (int32_t x = 0; x < integral.width(); ++x) {
        // Adds column x down to row y, so that sum covers the whole rectangle from the top left
        // corner to (x, y), both included.
        for (int32_t j = 0; j <= y; ++j)
          sum +=
              source(std::clamp(x - borderX, 0, width - 1), std::clamp(j - borderY, 0, height - 1));
        ASSERT_EQ(integral(x, y), sum) << width << " at " << x << ", " << y;
      }
    }
  }
}

TEST(RectIntegralImage, OddBorders) {
  kim_IntImage integral(4, 6);
  integral.fill(9);
  // An empty picture still gets its borders, 2 * 2 wide and 2 * 3 high, and zeros must replace all
  // 24 old values.
  krf_integralImageBordered(kim_ByteImage(), integral, 2, 3);
  EXPECT_EQ(std::count(integral.data(), integral.data() + integral.size(), 0), 24);

  const kim_ByteImage source(20, 10);
  EXPECT_FATAL(krf_integralImageBordered(source, integral, -1, 0));
  // Twice this border doesn't fit in 32 bits.
  EXPECT_FATAL(krf_integralImageBordered(source, integral, 0, INT32_MAX));
  for (const float fraction : {-0.5f, NAN, INFINITY})
    EXPECT_EQ(krf_borderOf(source, fraction).x, 0);
}

}  // namespace
