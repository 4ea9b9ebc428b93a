/*
 * Checks jets computed from the pixels around a point, with integer kernels laid on the levels of
 * an image pyramid. A plain loop over one kernel serves as the model, and the transform must give
 * its results bit for bit at every vector level. Other tests look at single kernels: their level,
 * their integer range, and the input they refuse. The last ones go through the image class, which
 * needs a picture and a bank before it gives any jet, and follow it past its borders and between
 * pixels.
 */
#include <gtest/gtest.h>

#include "../support/fingerprints.h"
#include "gabor/on_demand_jet_image.h"
#include "gabor/spatial_transform.h"
#include "geometry/cluster2d.h"
#include "image/float_image.h"
#include "image/pyramidal_image.h"
#include "pictures.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

namespace {

kgc_GaborParam bankOf(int32_t levels, int32_t directions, double maximum = 1.4,
                      double factor = 0.8333, double sigma = 4.63, double precision = 6) {
  kgc_GaborParam bank;
  bank.init(levels, directions, maximum, factor, sigma, precision);
  return bank;
}

// Has the levels 0 to 3, which suits kernels made with 3 as their highest level. The coarser
// levels are completed from the assigned picture, so the order of the calls matters.
kim_PyramidalImage pyramidOf(const kim_Image& image) {
  kim_PyramidalImage pyramid;
  pyramid.setLevelCount(4);
  pyramid.assign(image);
  pyramid.completeLevels();
  return pyramid;
}

// The response of a kernel, pixel by pixel.
kbs_AbsPhase plainResponse(const kgc_SpcKernel& kernel, const kim_PyramidalImage& image, int32_t x,
                           int32_t y) {
  // The remainder of a negative number is negative in C++, hence the second step: -3 in a width of
  // 100 becomes 97.
  const auto wrap = [](int32_t i, int32_t size) { return ((i % size) + size) % size; };
  x = wrap(x, image.width());
  y = wrap(y, image.height());
  const auto& pixels = kim_pixels<uint8_t>(image.level(kernel.level));
  const int32_t half = kernel.reKernel.width() / 2;
  // Unsigned, because these sums may wrap round without undefined behaviour; the casts below turn
  // them back into signed numbers.
  uint32_t re = 0;
  uint32_t im = 0;
  for (int32_t r = -half; r <= half; ++r)
    for (int32_t c = -half; c <= half; ++c) {
      // A point is first brought to the level of the kernel: column 13 lies in column 3 of level
      // 2, and the wave is then turned for the remaining 1.
      const int32_t pixel = pixels(wrap((x >> kernel.level) + c, pixels.width()),
                                   wrap((y >> kernel.level) + r, pixels.height()));
      re += uint32_t(pixel * kernel.reKernel(c + half, r + half));
      im += uint32_t(pixel * kernel.imKernel(c + half, r + half));
    }
  kbs_Complex value(float(int32_t(re)) * kernel.scale, float(int32_t(im)) * kernel.scale);
  // The part of the position that the coarse level cannot show, 13 & 3 = 1 on level 2. It picks
  // one of the 1 << level phase factors for each axis.
  const int32_t inside = (1 << kernel.level) - 1;
  // First x, then y: the results are compared bit for bit, so the order of the multiplications
  // counts.
  for (const kbs_Complex& f : {kernel.xPhaseArr[x & inside], kernel.yPhaseArr[y & inside]})
    value = {value.re * f.re - value.im * f.im, value.re * f.im + value.im * f.re};
  return {value.abs(), kbs_Phase(value)};
}

TEST(SpatialKernel, IsMadeAnewWhenAnythingChanges) {
  // Each case differs from the one before in a single argument, so a kernel that overlooks one
  // change would keep its old content.
  const struct {
    kts_Float2DVec k;
    float sigma, precision;
    int32_t width, maxLevel;
  } cases[] = {{{0.5f, 0.2f}, 4, 6, 64, 3}, {{0.5f, 0.3f}, 4, 6, 64, 3},
               {{0.5f, 0.3f}, 3, 6, 64, 3}, {{0.5f, 0.3f}, 3, 5, 64, 3},
               {{0.5f, 0.3f}, 3, 5, 99, 3}, {{0.5f, 0.3f}, 3, 5, 99, 0}};
  // Lives through all cases on purpose, while the one it is compared with is made fresh each time.
  kgc_SpcKernel used;
  for (const auto& c : cases) {
    used.init(c.k, c.sigma, c.precision, c.width, c.maxLevel);
    kgc_SpcKernel fresh;
    fresh.init(c.k, c.sigma, c.precision, c.width, c.maxLevel);
    EXPECT_TRUE(used == fresh) << &c - cases;
  }
}

TEST(SpatialJet, HasTheBitsOfThePlainLoop) {
  atEveryVectorLevel([] {
    std::mt19937 random(2);
    for (const auto& [width, height] :
         {std::pair(64, 64), {127, 90}, {200, 33}, {40, 300}, {33, 17}}) {
      // Where lengths halve, kernels of the same size lie on different levels.
      const kgc_GaborParam bank = width % 2 == 0 ? bankOf(7, 3) : bankOf(3, 3, 1.4, 0.5);
      const kim_PyramidalImage image = pyramidOf(noise(width, height, random()));
      kgc_SpcTrafo trafo;
      trafo.init(bank, width, 3);
      for (int point = 0; point < 40; ++point) {
        // For a width of 64 this runs from -32 to 95, so points fall beyond both borders.
        const int32_t x = int32_t(random() % uint32_t(2 * width)) - width / 2;
        const int32_t y = int32_t(random() % uint32_t(2 * height)) - height / 2;
        // The last two arguments leave out the first kernel alone, and its coefficient must then
        // be zero.
        const kgc_APhCue& jet = trafo.compute(x, y, image, 1, bank.kernelCount() - 1);
        EXPECT_EQ(jet.coeffArr[0], kbs_AbsPhase());
        for (int32_t i = 1; i < jet.size(); ++i) {
          kgc_SpcKernel kernel;
          kernel.init(bank.kArr[i], bank.sigmaArr[i], bank.precisionArr[i], width, 3);
          ASSERT_EQ(jet.coeffArr[i], plainResponse(kernel, image, x, y))
              << width << " x " << height << " at " << x << ", " << y << ", kernel " << i;
        }
      }
    }
  });
}

TEST(SpatialKernel, LivesOnTheCoarsestLevelThatShowsItsWave) {
  // A kernel goes up one level as long as its wave number, doubled with each level, stays within
  // pi / 2. For pi / 4 that is level 1; 0.7855 is slightly more and stays at 0. The highest level
  // allowed limits the rest.
  const struct {
    float k;
    int32_t maxLevel;
    int32_t level;
  } cases[] = {{1.5707963f, 3, 0},  {0.78539816f, 3, 1}, {0.7855f, 3, 0},
               {0.39269908f, 3, 2}, {0.01f, 3, 3},       {0.01f, 0, 0}};
  for (const auto& c : cases) {
    kgc_SpcKernel kernel;
    kernel.init({c.k, 0}, 6.2831853f, 2, 512, c.maxLevel);
    EXPECT_EQ(kernel.level, c.level) << c.k;
    EXPECT_EQ(kernel.xPhaseArr.size(), 1 << c.level);
  }
}

TEST(SpatialKernel, FitsItsIntegers) {
  // The centres follow the smaller of 32767 and 2^23 / side²: for a side of 17, 8388608 / 289 =
  // 29026. With pixels up to 255, a sum of such values stays below 2^31.
  const struct {
    float k, sigma, precision;
    int32_t size;
    int32_t side;
    int32_t centre;
  } cases[] = {{1.57f, 5.1f, 4, 512, 15, 32767},
               {1.57f, 5.5f, 4, 512, 17, 29026},
               {0.01f, 6.28f, 2, 64, 63, 2113},
               {1.4f, 6.28f, 2, 512, 11, 32767}};  // its parts reach beyond the centre
  for (const auto& c : cases) {
    kgc_SpcKernel kernel;
    kernel.init({c.k, 0}, c.sigma, c.precision, c.size, 0);
    ASSERT_EQ(kernel.reKernel.width(), c.side) << c.k;
    EXPECT_NEAR(kernel.reKernel(c.side / 2, c.side / 2), c.centre, 1);
    int64_t sum = 0;
    for (int32_t i = 0; i < kernel.reKernel.size(); ++i) sum += kernel.reKernel.data()[i];
    // Rounding to integers may leave a remainder, but less than one unit for each entry.
    EXPECT_LT(std::abs(sum), kernel.reKernel.size());  // blind to the brightness
  }
}

TEST(SpatialKernel, OfOnePixelAnswersNothing) {
  kgc_SpcTrafo trafo;
  // Precision 0 leaves only the centre of the kernel, and once the brightness is taken out of a
  // single pixel, nothing remains.
  trafo.init(bankOf(1, 2, 1.5, 1, 1, 0), 64, 0);
  for (const kbs_AbsPhase& coeff : trafo.jet(5, 5, pyramidOf(noise(64, 64, 1))).coeffArr)
    EXPECT_EQ(coeff, kbs_AbsPhase());
}

TEST(SpatialKernel, RefusesWavesThatAreNone) {
  kgc_SpcKernel kernel;
  EXPECT_FATAL(kernel.init({0, 0}, 6, 2, 512, 3));
  EXPECT_FATAL(kernel.init({INFINITY, 0}, 6, 2, 512, 3));
  EXPECT_FATAL(kernel.init({1, 0}, 0, 2, 512, 3));
  EXPECT_FATAL(kernel.init({1, 0}, 6, NAN, 512, 3));
  EXPECT_FATAL(kernel.init({0.1f, 0}, 6, 2, 7, 3));
}

TEST(OnDemandJetImage, GoesOnBeyondItsBorders) {
  kgc_APhSpcCueImg image;
  const kgc_GaborParam bank = bankOf(4, 8);
  image.setImage(noise(100, 75, 3), bank);
  EXPECT_EQ(image.width(), 100);
  EXPECT_EQ(image.height(), 75);
  // A copy, so that the next call cannot change it. In 100 by 75 pixels, (-3, 80) is the same
  // place as (97, 5).
  const kgc_APhCue jet = image.cueAt(-3, 80);
  const kgc_APhCue& same = image.cueAt(97, 5);
  for (int32_t i = 0; i < jet.size(); ++i) EXPECT_EQ(jet.coeffArr[i], same.coeffArr[i]);
  EXPECT_NEAR(jet.similarity(jet), 1, 1e-5);

  // Half a pixel to the right of an even column.
  const kgc_APhCue even = image.cueAt(10, 20);
  // Halves go to the even neighbour, so the pixels around column 10 are used again. The magnitudes
  // are therefore equal to the last bit, and only the phases move.
  const kgc_APhCue& between = image.cueAt(10.5f, 20);
  for (int32_t i = 0; i < even.size(); ++i) {
    EXPECT_EQ(between.coeffArr[i].abs, even.coeffArr[i].abs);
    // The cast takes the shorter way round the circle. With 32768 for half a turn, a wave of k.x =
    // 1.4 turns by 0.7 * 32768 / pi, about 7301.
    const int16_t turned = int16_t(between.coeffArr[i].phase.value - even.coeffArr[i].phase.value);
    EXPECT_NEAR(turned, 0.5 * bank.kArr[i].x * 32768 / std::numbers::pi, 1);
  }
}

TEST(OnDemandJetImage, FillsEveryKindOfJetArray) {
  kgc_APhSpcCueImg image;
  image.setImage(noise(100, 80, 3), bankOf(5, 8));
  kge_Cluster2D points;
  kgc_APhHomCueArr jets;
  // No points give an empty array and no error.
  EXPECT_EQ(image.cues(points, jets).size(), 0);
  for (int32_t i = 0; i < 20; ++i) points.append({float(i * 5), float(i * 4) + 0.25f});
  image.cues(points, jets);
  kgc_AbsHomCueArr magnitudes;
  image.cues(points, magnitudes);
  ASSERT_EQ(magnitudes.size(), 20);
  for (int32_t i = 0; i < 20; ++i)
    for (int32_t j = 0; j < 40; ++j) {
      EXPECT_EQ(magnitudes.row(i)[j], jets.row(i)[j].abs);
    }
  expectNear("gabor jet at a point", {magnitudes.row(7), magnitudes.row(8)}, 1e-4);
}

TEST(OnDemandJetImage, RefusesOtherPictures) {
  kgc_APhSpcCueImg image;
  // Without a picture there is nothing to take a jet from, and the next line offers one whose
  // pixels are not bytes.
  EXPECT_FATAL(image.cueAt(1, 1));
  EXPECT_FATAL(image.setImage(kim_FloatImage(64, 64), bankOf(1, 2)));
}

}  // namespace
