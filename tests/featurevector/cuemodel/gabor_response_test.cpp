/*
 * Compares the Gabor response with a plain loop, with the known answer for a drawn wave, and with
 * zero where there is nothing to measure. expectPlainBits() computes the plain result once and
 * repeats the fast one at every vector level. Its comparisons are exact, so the order of rounding
 * has to match as well.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "featurevector/cuemodel/plain_gabor.h"
#include "support/pictures.h"
#include "support/vector_levels.h"

namespace {

const float logPrecision = std::log(100.0f);

void expectPlainBits(const kim_ByteImage& image, const kts_Float2DVec& point,
                     const kts_Float2DVec& wave, float sigma) {
  static qfv_Gabor tables;
  tables.init();
  const kbs_Complex plain = plainGaborResponse(tables, image, point, wave, sigma, logPrecision);
  atEveryVectorLevel([&] {
    const kbs_Complex response = qfv_gaborResponse(tables, image, point, wave, sigma, logPrecision);
    EXPECT_EQ(response.re, plain.re);
    EXPECT_EQ(response.im, plain.im);
  });
}

TEST(GaborResponse, HasTheBitsOfThePlainLoopAlsoAtTheBorders) {
  std::mt19937 random(1);
  const auto between = [&](float low, float high) {
    return std::uniform_real_distribution<float>(low, high)(random);
  };
  // The widths lie around multiples of 8 and go down to 1, and points fall up to 10 pixels
  // outside, so rows are cut at many lengths. The first failure ends the rounds.
  for (int32_t width : {1, 7, 8, 9, 23, 150}) {
    const kim_ByteImage image = noisePicture(width, 60, random);
    for (int round = 0; round < 300 && !HasFailure(); ++round)
      expectPlainBits(image, {between(-10, float(width) + 10), between(-10, 70)},
                      {between(-1.5f, 1.5f), between(-1.5f, 1.5f)}, between(0.2f, 7));
  }
}

TEST(GaborResponse, HugeKernelsOnWhiteDoNotOverflow) {
  kim_ByteImage image(1300, 1300);
  image.fill(255);
  image(650, 650) = 0;
  // Sigma divided by the wave number gives widths of 100 to 100000 pixels, the last far beyond the
  // picture.
  for (float sigma : {0.1f, 0.168f, 0.2f, 100.0f})
    expectPlainBits(image, {650, 650}, {0.001f, 0}, sigma);
}

TEST(GaborResponse, FindsAmplitudeAndPhaseOfItsWave) {
  const kts_Float2DVec point(40.3f, 38.8f), wave(0.5f, -0.3f);
  kim_ByteImage image(80, 80);
  for (int32_t y = 0; y < 80; ++y)
    for (int32_t x = 0; x < 80; ++x)
      image(x, y) = uint8_t(
          150.5 + 50 * std::cos(wave.x * (x + 0.5 - point.x) + wave.y * (y + 0.5 - point.y) + 1));
  qfv_Gabor tables;
  const kbs_Complex response = qfv_gaborResponse(tables, image, point, wave, 4, logPrecision);
  EXPECT_NEAR(response.abs(), 50 * std::numbers::pi, 3);
  EXPECT_NEAR(std::atan2(response.im, response.re), 1, 0.02);
}

TEST(GaborResponse, IsZeroWithoutAKernelOrPixels) {
  kim_ByteImage image(20, 20);
  image.fill(0);
  image(10, 10) = 255;
  qfv_Gabor tables;
  const auto magnitude = [&](kts_Float2DVec point, kts_Float2DVec wave, float sigma) {
    return qfv_gaborResponse(tables, image, point, wave, sigma, logPrecision).abs();
  };
  EXPECT_EQ(magnitude({10, 10}, {0, 0}, 3), 0);
  EXPECT_EQ(magnitude({10, 10}, {1, 0}, 0), 0);
  EXPECT_EQ(magnitude({1e20f, 10}, {1, 0}, 3), 0);
  EXPECT_EQ(magnitude({NAN, 10}, {1, 0}, 3), 0);
  EXPECT_EQ(magnitude({10, 10}, {NAN, 0}, 3), 0);
  // This kernel is about 3e15 pixels wide and still reaches the picture from 1e12 away, so the
  // result is tiny and need not be exactly zero.
  EXPECT_LT(magnitude({-1e12f, 10}, {1e-15f, 0}, 3), 1e-20);
}

}  // namespace
