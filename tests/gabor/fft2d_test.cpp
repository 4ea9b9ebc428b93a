/*
 * Holds kgc_Fft2D against three references: the defining sum in double, a plain implementation
 * that it must match bit for bit, and recorded numbers. Further tests cover conversion between
 * pixel types and the shapes and types it refuses. Throughout, frequency zero lies at (n / 2, n /
 * 2), the forward transform divides by the pixel count and the inverse doesn't.
 */
#include "gabor/fft2d.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <random>

#include "image/abs_phase_image.h"
#include "image/byte_image.h"
#include "image/float_image.h"
#include "image/int_image.h"
#include "plain_fft.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/vector_levels.h"

namespace {

// The size is the seed, so each size has one fixed picture. Dividing 24 random bits by 65536 is
// exact in float and gives values from -128 to just under 128.
kim_ComplexImage randomImage(int n) {
  std::mt19937 random{uint32_t(n)};
  const auto next = [&] { return float(int32_t(random() >> 8)) / 65536.0f - 128; };
  kim_ComplexImage image(n, n);
  for (int32_t i = 0; i < image.size(); ++i) image.data()[i] = {next(), next()};
  return image;
}

double largestError(const kim_ComplexImage& a, const std::vector<std::complex<double>>& b) {
  double error = 0;
  for (int32_t i = 0; i < a.size(); ++i)
    error = std::max(error, std::abs(std::complex<double>(a.data()[i].re, a.data()[i].im) - b[i]));
  return error;
}

// The sum that defines the transform, in double.
std::vector<std::complex<double>> directSum(const kim_ComplexImage& f, bool inverse) {
  const int n = f.width();
  std::vector<std::complex<double>> sums(f.size());
  for (int p = 0; p < n; ++p)
    for (int q = 0; q < n; ++q) {
      std::complex<double> sum = 0;
      for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x) {
          const int turns =
              inverse ? p * (y - n / 2) + q * (x - n / 2) : -(p - n / 2) * y - (q - n / 2) * x;
          // Whole turns are dropped in integers, so the angle stays small and large products cost
          // no accuracy.
          sum += std::complex<double>(f(x, y).re, f(x, y).im) *
                 std::polar(1.0, 2 * std::numbers::pi * (turns % n) / n);
        }
      sums[p * n + q] = inverse ? sum : sum / double(n * n);
    }
  return sums;
}

TEST(Fft2D, IsTheFourierTransform) {
  kgc_Fft2D fft;
  // Going up and then back to 16 shows that one object can change size both ways.
  for (const int n : {8, 16, 32, 16}) {
    const kim_ComplexImage image = randomImage(n);
    kim_ComplexImage result;
    fft.forward(image, result);
    EXPECT_LT(largestError(result, directSum(image, false)), 1e-5 * 128) << n;
    fft.inverse(image, result);
    // The inverse adds n * n random terms without dividing, so its values and errors grow about as
    // n.
    EXPECT_LT(largestError(result, directSum(image, true)), 1e-5 * 128 * n) << n;
  }
}

TEST(Fft2D, GivesTheBitsOfThePlainLoops) {
  atEveryVectorLevel([] {
    kgc_Fft2D fft;
    for (int n = 8; n <= 512; n *= 2) {
      const kim_ComplexImage image = randomImage(n);
      PlainFft plain(n);
      for (const bool inverse : {false, true}) {
        kim_ComplexImage expected(n, n);
        plain.transform(image.data(), expected.data(), inverse);
        kim_ComplexImage result;
        fft.transform(image, result, inverse);
        // Comparing the 8 bytes of each pixel is stricter than ==, as it tells -0 from 0.
        ASSERT_EQ(memcmp(result.data(), expected.data(), 8 * size_t(result.size())), 0) << n;
        kim_ComplexImage inPlace(image);
        // Source and target are the same object here, so the transform may not overwrite pixels it
        // still has to read.
        fft.transform(inPlace, inPlace, inverse);
        ASSERT_EQ(memcmp(inPlace.data(), expected.data(), 8 * size_t(result.size())), 0) << n;
      }
    }
  });
}

TEST(Fft2D, TakesAndGivesFourTypesOfPixels) {
  const int n = 16;
  kim_ByteImage grey(n, n);
  grey.fill(200);
  kgc_Fft2D fft;
  kim_FloatImage magnitudes;
  fft.forward(grey, magnitudes);
  for (int y = 0; y < n; ++y)
    for (int x = 0; x < n; ++x)
      ASSERT_NEAR(magnitudes(x, y), x == n / 2 && y == n / 2 ? 200 : 0, 1e-4);

  // One wave: a shift by a pixel turns the phase of the first column beside the middle.
  kim_FloatImage impulse(n, n);
  impulse(1, 0) = float(n * n);
  kim_AbsPhaseImage phases;
  fft.forward(impulse, phases);
  EXPECT_NEAR(phases(n / 2 + 1, 3).abs, 1, 1e-5);
  // The impulse lies one pixel to the right, so frequency 1 turns back by a sixteenth: 65536 -
  // 4096 = 61440. As it lies in row 0, the row of the spectrum doesn't matter.
  EXPECT_NEAR(phases(n / 2 + 1, 3).phase.value, 65536 - 65536 / n, 1);

  kim_ComplexImage spectrum(n, n);
  spectrum.fill({});
  spectrum(n / 2, n / 2) = {0, 299.6f};
  kim_ByteImage bytes;
  fft.inverse(spectrum, bytes);
  // Each pixel becomes 299.6i. A byte takes its absolute value, rounded to 300, and keeps the low
  // 8 bits, 44, rather than stopping at 255.
  EXPECT_EQ(bytes(5, 7), 300 - 256);

  fft.inverse(phases, magnitudes);
  EXPECT_NEAR(magnitudes(1, 0), n * n, 0.1);
  EXPECT_NEAR(magnitudes(0, 0), 0, 0.1);
}

TEST(Fft2D, RefusesOtherShapesAndTypes) {
  kgc_Fft2D fft;
  kim_ComplexImage target;
  // In turn: two that aren't square, one below the smallest size of 8, one whose side isn't a
  // power of two, and an empty one.
  for (const auto& [width, height] : {std::pair(16, 8), {8, 16}, {4, 4}, {24, 24}, {0, 0}})
    EXPECT_FATAL(fft.forward(kim_FloatImage(width, height), target));
  EXPECT_FATAL(fft.forward(kim_IntImage(8, 8), target));
  kim_IntImage ints;
  EXPECT_FATAL(fft.forward(kim_FloatImage(8, 8), ints));
}

TEST(Fft2D, GivesTheSameNumbersEverywhere) {
  atEveryVectorLevel([] {
    kgc_Fft2D fft;
    kim_ComplexImage spectrum;
    fft.forward(randomImage(64), spectrum);
    std::vector<double> values;
    // A step of 61 shares no factor with the width of 64, so the 68 samples spread over the
    // columns.
    for (int32_t i = 0; i < spectrum.size(); i += 61) values.push_back(spectrum.data()[i].re);
    expectNear("gabor spectrum", values, 1e-5);
  });
}

}  // namespace
