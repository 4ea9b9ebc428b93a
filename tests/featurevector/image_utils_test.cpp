/*
 * Checks the helpers for byte and float images against values worked out by hand or by a plain
 * formula. The patch functions change their argument in place, so each test fills a patch, calls
 * once and compares the pixels. Degenerate input, such as an empty image or a constant patch, has
 * its own expectations.
 */
#include "featurevector/image_utils.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>

#include "support/expect_fatal.h"

namespace {

TEST(RotateImage, MakesRoomForTheWholeImageAndTellsWhereItWent) {
  kim_ByteImage source(100, 50), target;
  source.fill(0);
  // The spot is 5 pixels wide around (70, 10), so that rounding the mapped centre to a pixel still
  // hits full brightness.
  for (int32_t y = 8; y <= 12; ++y) std::fill_n(&source(68, y), 5, 200);

  const struct {
    float degrees;
    int32_t width, height;
  } cases[] = {{0, 100, 50}, {90, 50, 100}, {-30, 112, 93}, {180, 100, 50}};
  // The sizes are rounded to the nearest pixel: at 30 degrees the height is 100 * 0.5 + 50 * 0.866
  // = 93.3, which gives 93.
  for (const auto& [degrees, width, height] : cases) {
    const kts_Float2DAlt map =
        qfr_rotateImage(source, target, degrees * std::numbers::pi_v<float> / 180);
    EXPECT_EQ(target.width(), width) << degrees;
    EXPECT_EQ(target.height(), height) << degrees;
    const kts_Float2DVec spot = map.map({70, 10});
    EXPECT_NEAR(target(int32_t(std::lround(spot.x)), int32_t(std::lround(spot.y))), 200, 1);
  }
  const kts_Float2DVec corner =
      qfr_rotateImage(source, target, std::numbers::pi_v<float> / 2).map({0, 0});
  EXPECT_NEAR(corner.x, 50, 1e-4);
  EXPECT_NEAR(corner.y, 0, 1e-4);
  EXPECT_FATAL(qfr_rotateImage(source, target, NAN));
}

TEST(FermiWindow, FadesEveryPixelOnceByItsDistanceFromTheCentre) {
  for (const auto& [width, height] : {std::pair(16, 16), {9, 12}, {12, 7}}) {
    kim_FloatImage patch(width, height);
    std::iota(patch.data(), patch.data() + patch.size(), 0.0f);
    const double mean = (patch.size() - 1) / 2.0;
    qfr_fermiWindowPatch(patch);

    // The integer divisions matter. Width 9 gives half = 4 and a radius of 4 - 4 / 4 = 3, where
    // the weight is one half.
    const int half = width / 2;
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) {
        const double outside = std::hypot(half - x, height / 2 - y) - (half - half / 4);
        const double weight = 1 / (std::exp(outside * 8 / half) + 1);
        EXPECT_NEAR(patch(x, y), mean + (y * width + x - mean) * weight, 1e-3);
      }
    }
  }
}

// Half of width 1 is 0, by which the slope of the window can't be divided.
TEST(FermiWindow, LeavesASingleColumnAlone) {
  kim_FloatImage patch(1, 2);
  patch(0, 0) = 1;
  patch(0, 1) = 5;
  qfr_fermiWindowPatch(patch);
  EXPECT_EQ(patch(0, 1), 5);
}

TEST(StandardizePatch, GivesMeanZeroAndDeviationOneOrAllZeros) {
  kim_FloatImage patch(2, 2);
  std::iota(patch.data(), patch.data() + 4, 1.0f);
  qfr_standardizePatch(patch);
  // The mean of 1 to 4 is 2.5 and the deviation sqrt(5) / 2, dividing by 4 and not by 3.
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(patch.data()[i], (2 * i - 3) / std::sqrt(5.0), 1e-6);

  patch.fill(7);
  qfr_standardizePatch(patch);
  EXPECT_EQ(patch(1, 1), 0);
}

TEST(ImageStamp, SeesOnlyItsLatticeAndIsNeverZero) {
  kim_ByteImage image(40, 20);
  image.fill(0);
  EXPECT_EQ(qfr_imageStamp(image, 25), 40 << 16 | 20);
  image(8, 8) = 3;   // an even row of the lattice, whose steps are 8 and 4
  image(12, 4) = 5;  // an odd row, which is shifted by half a step
  image(8, 4) = image(9, 8) = 100;
  // The 3 appears in the upper half, 40 + 3, and the 5 in the lower, 20 + 5. The two pixels of 100
  // lie off the lattice.
  EXPECT_EQ(qfr_imageStamp(image, 25), 43 << 16 | 25);
  EXPECT_EQ(qfr_imageStamp(image, 0), qfr_imageStamp(image, 1));
  EXPECT_EQ(qfr_imageStamp(kim_ByteImage(), 25), 1);
}

}  // namespace
