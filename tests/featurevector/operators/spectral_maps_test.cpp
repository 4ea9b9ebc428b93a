/*
 * Compares two spectral maps, one on floats and one in fixed point, with a slow double transform
 * of an eye patch from a photograph. The slow version collects magnitude times radius for
 * frequencies in a band, and the maps must give the same values in the same order up to a scale.
 * Other tests cover refused sizes and fields that a text may leave out.
 */
#include <gtest/gtest.h>

#include <complex>
#include <numbers>

#include "featurevector/face_scene.h"
#include "featurevector/operators/fd2_abs_map.h"
#include "featurevector/operators/fourier32_map.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

constexpr double pi = std::numbers::pi;

kim_ByteImage eyePatch() {
  kim_ByteImage patch;
  // The rectangle is 32 x 32, the only size that the fixed-point map is tested to accept.
  patch.assignSection(FaceScene(knownFaces[0]).image, kts_IntRect(186, 85, 218, 117));
  return patch;
}

// By the definition of the transform, in double: magnitude times radius for the upper half.
std::vector<double> textbookRing(const kim_ByteImage& patch, double fMin, double fMax) {
  double mean = 0;
  for (int i = 0; i < 1024; ++i) mean += patch.data()[i] / 1024.0;
  std::vector<double> ring;
  // The spectrum of a real image is symmetric about the origin, so the rows with negative v
  // suffice.
  for (int v = -16; v < 0; ++v) {
    for (int u = -16; u < 16; ++u) {
      const double radius = std::hypot(u, v);
      // Radius 16 is the frequency pi. The lower limit belongs to the band and the upper doesn't.
      if (radius * pi / 16 < fMin || radius * pi / 16 >= fMax) continue;
      std::complex<double> sum;
      for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
          // The weight is one half at 12 pixels from the centre. The mean is taken off first, or
          // the window would spread the brightness over the low frequencies.
          const double weight = 1 / (1 + std::exp((std::hypot(x - 16, y - 16) - 12) / 2));
          sum += (patch(x, y) - mean) * weight * std::polar(1.0, -pi * (u * x + v * y) / 16);
        }
      }
      ring.push_back(std::abs(sum) / 1024 * radius);
    }
  }
  return ring;
}

void expectRing(const kts_FloatVec& vec, const std::vector<double>& ring, double factor,
                double tolerance) {
  ASSERT_EQ(size_t(vec.size()), ring.size());
  for (int32_t i = 0; i < vec.size(); ++i) EXPECT_NEAR(vec[i], ring[size_t(i)] * factor, tolerance);
}

double inverseLength(const std::vector<double>& ring) {
  double squares = 0;
  for (double value : ring) squares += value * value;
  return 1 / std::sqrt(squares);
}

TEST(SpectralMaps, FollowTheTextbookTransform) {
  const kim_ByteImage patch = eyePatch();
  kts_FloatVec pixels(1024);
  std::copy_n(patch.data(), 1024, pixels.data());
  qqc_Fd2AbsVecMap floats;
  qop_Fourier32ImgVecMap fixedPoint;
  // Before a band is set, the result is empty.
  EXPECT_EQ(fixedPoint.map(patch).size(), 0);

  // The last band reaches into the corners of the spectrum.
  for (const auto& [fMin, fMax] : {std::pair(0.5f, 1.5f), {0.0f, 3.13f}, {3.0f, 9.0f}}) {
    const std::vector<double> ring = textbookRing(patch, fMin, fMax);
    floats.fMin = fixedPoint.fMin = fMin;
    floats.fMax = fixedPoint.fMax = fMax;
    expectRing(floats.map(pixels), ring, inverseLength(ring), 1e-4);
    fixedPoint.normalize = true;
    expectRing(fixedPoint.map(patch), ring, inverseLength(ring), 0.01);
    fixedPoint.normalize = false;
    const kts_FloatVec raw = fixedPoint.map(patch);
    // Here 4 * 256 undoes the division by 1024 in the ring, so 150 is about 0.15 of the ring's own
    // units.
    expectRing(raw, ring, 4 * 256, 150);
    atEveryVectorLevel([&] {
      // The result must be the same to the last bit at each vector level, not just close.
      const kts_FloatVec wide = fixedPoint.map(patch);
      EXPECT_TRUE(std::equal(wide.begin(), wide.end(), raw.begin(), raw.end()));
    });
  }
}

TEST(SpectralMaps, RefusePatchesOfOtherSizes) {
  qop_Fd2AbsVecMap floats;
  // 65 isn't a square, 144 is one of side 12, which is no power of two, and 16 is a square of side
  // 4.
  for (int32_t length : {0, 16, 65, 144}) EXPECT_FATAL(floats.map(kts_FloatVec(length)));
  floats.width = 8;
  // 128 pixels of width 8 make 16 rows, which isn't square.
  EXPECT_FATAL(floats.map(kts_FloatVec(128)));
  EXPECT_FATAL(qop_Fourier32ImgVecMap().map(kim_ByteImage(32, 31)));
  EXPECT_FATAL(qop_Fourier32ImgVecMap().map(kim_FloatImage(32, 32)));
}

TEST(SpectralMaps, LeaveOutOptionalFields) {
  qop_Fd2AbsVecMap floats;
  expectForm("qop_Fd2AbsVecMap 1.00\nf min = 1\nf max = 2\n", floats);
  expectForm("qop_Fd2AbsVecMap 1.00\nwidth = 16\nf min = 1\nf max = 2\n", floats);
  qop_Fourier32ImgVecMap fixedPoint;
  // The text has no normalize, which then counts as true and is written out.
  readFrom("qop_Fourier32ImgVecMap 1.00 f min = 1 f max = 2", fixedPoint);
  EXPECT_EQ(written(fixedPoint),
            "qop_Fourier32ImgVecMap 1.00\nf min = 1\nf max = 2\nnormalize = true\n");
}

}  // namespace
