/*
 * Pictures are resampled into three interleaved channels and the outcome is compared with plain
 * arithmetic on the source pixels. Sampled runs one call of sampleRegion and keeps both the image
 * and the returned mapping, so that a test can look up single values. The cases cover shrinking,
 * enlarging, regions that leave the source, integral images over a band of rows, and sources that
 * are refused.
 */
#include "stagedfeature/colour/image3c.h"

#include <gtest/gtest.h>

#include <random>

#include "image/int_image.h"
#include "image/rgb_byte_image.h"
#include "image/segm_lc_byte_image.h"
#include "stagedfeature/feature/specs.h"
#include "support/expect_fatal.h"
#include "tensor/rect.h"

namespace {

// The chrominance follows from the luminance, so that each channel can be told from the others.
template <class Luminance>
kim_SegmLCByteImage picture(int32_t width, int32_t height, Luminance luminance) {
  kim_SegmLCByteImage image;
  image.setImages(krt_new<kim_ByteImage>(width, height), krt_new<kim_UVByteImage>(width, height));
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) {
      // The cast keeps the low eight bits, which is what turns the raw output of the random
      // generator into a level.
      const uint8_t level = image.y()(x, y) = uint8_t(luminance(x, y));
      image.uv()(x, y) = {uint8_t(255 - level), 7};
    }
  return image;
}

struct Sampled {
  Sampled(const kim_Image& source, const kts_IntRect& region, float scale, float softening = 0,
          int32_t halvings = 0, int32_t offset = 0) {
    // Scratch memory for the call; nothing reads it afterwards.
    kbs_IntArr work;
    mapping = image.sampleRegion(source, halvings, offset, offset, region, scale, qcf_YUV0,
                                 softening, work);
  }
  int32_t at(int32_t x, int32_t y, int32_t channel = 0) const {
    // The channels of a pixel lie side by side, so pixel (1, 0) starts at index 3.
    return image.data[(y * image.width + x) * 3 + channel];
  }

  qcf_Image3C image;
  kts_Float3DVec mapping;
};

TEST(Image3C, AveragesTheAreaThatAPixelCovers) {
  std::mt19937 random(3);
  const kim_SegmLCByteImage source = picture(50, 40, [&](int, int) { return random(); });
  for (const float scale : {1.0f, 1.3f, 2.0f, 3.7f}) {
    const Sampled sampled(source, {3, 2, 50, 40}, scale);
    // A cell that the region covers in part is dropped: 47 / 1.3 = 36.2 gives 36 columns.
    ASSERT_EQ(sampled.image.width, int32_t(47 / scale));
    ASSERT_EQ(sampled.image.height, int32_t(38 / scale));
    // The part of a cell's length that a source pixel fills. At scale 1.3 the first cell takes 1 /
    // 1.3 = 0.77 from pixel 0 and 0.3 / 1.3 = 0.23 from pixel 1.
    const auto share = [&](int32_t pixel, int32_t cell) {
      return std::max(0.0, std::min(pixel + 1.0, (cell + 1.0) * scale) -
                               std::max(double(pixel), double(cell) * scale)) /
             scale;
    };
    for (int32_t y = 0; y < sampled.image.height; ++y)
      for (int32_t x = 0; x < sampled.image.width; ++x) {
        double mean = 0;
        // Horizontal and vertical shares multiply, and over the whole region they add up to 1 for
        // a cell.
        for (int32_t j = 0; j < 38; ++j)
          for (int32_t i = 0; i < 47; ++i)
            mean += share(i, x) * share(j, y) * source.y()(3 + i, 2 + j);
        ASSERT_NEAR(sampled.at(x, y), mean, 1.3) << scale;
        // Averaging is linear, so the mean of 255 - level is 255 minus the mean level. The
        // tolerance leaves room for rounding.
        ASSERT_NEAR(sampled.at(x, y, 1), 255 - mean, 1.3) << scale;
        ASSERT_EQ(sampled.at(x, y, 2), 7) << scale;
      }
  }
}

TEST(Image3C, InterpolatesBetweenPixelCentresWhenItEnlarges) {
  const Sampled sampled(picture(3, 2, [](int x, int y) { return 16 * x + 128 * y; }), {0, 0, 3, 2},
                        0.5f);
  // Pixel x has its centre at (x + 0.5) / 2 - 0.5 in the source, that is -0.25, 0.25, 0.75 and so
  // on. Clamped to 0 and 2 and multiplied by 16, this gives the listed values.
  const int32_t columns[] = {0, 4, 12, 20, 28, 32};
  const int32_t rows[] = {96, 32, 96, 128};  // The first row mixes as if it lay a pixel lower.
  for (int32_t y = 0; y < 4; ++y)
    for (int32_t x = 0; x < 6; ++x) EXPECT_EQ(sampled.at(x, y), columns[x] + rows[y]);
}

TEST(Image3C, GivesARegionBeyondTheSourceABorder) {
  const kim_SegmLCByteImage source = picture(8, 8, [](int, int) { return 0; });
  // One halving means that a source pixel stands for two units of the region, and the offset puts
  // the source at 100. It therefore covers 100 to 116, which is column 10 to 25 of the result.
  const Sampled plain(source, {90, 104, 120, 112}, 1, 0, 1, 100);
  EXPECT_EQ(std::pair(plain.image.width, plain.image.height), std::pair(30, 8));
  EXPECT_EQ(plain.mapping, kts_Float3DVec(90, 104, 1));
  EXPECT_EQ(std::tuple(plain.at(9, 0), plain.at(10, 0), plain.at(25, 7), plain.at(26, 7, 2)),
            std::tuple(128, 0, 0, 128));

  // With a softening of 0.5 the distance to the neutral 128 halves with each pixel outwards: 0
  // becomes 64, then 96. In the first chrominance 255 becomes 191.5, cut to 191.
  const Sampled soft(source, {-2, 0, 8, 10}, 1, 0.5f);
  EXPECT_EQ(std::tuple(soft.at(1, 3), soft.at(0, 3), soft.at(5, 8), soft.at(5, 8, 1)),
            std::tuple(64, 96, 64, 191));

  // The regions lie wholly left or right of the source, so all 5 * 4 pixels are neutral in their
  // three channels.
  for (const int32_t left : {-30, 20}) {
    const Sampled beside(source, {left, 0, left + 10, 8}, 2, 0.5f);
    EXPECT_EQ(beside.mapping, kts_Float3DVec(float(left), 0, 2));
    EXPECT_EQ(std::count(beside.image.data.begin(), beside.image.data.end(), 128), 5 * 4 * 3);
  }
}

TEST(Image3C, SumsItsChannelsInCellsOfFour) {
  kim_RGBByteImage rgb(2, 2);
  rgb.fill({10, 20, 30});
  qcf_Image3C image;
  image.copy(rgb);
  kim_IntImage linear(20, 20), squared;
  // The wrong size and the -1 would show up if the call didn't resize and overwrite its targets.
  linear.fill(-1);
  image.integralImages(0, 2, linear, squared);
  ASSERT_EQ(std::pair(linear.width(), linear.height()), std::pair(12, 3));
  EXPECT_EQ(std::count(linear.row(0), linear.row(1), 0), 12);
  // Each cell holds three channel sums and an unused 0, and a leading cell of zeros stands for the
  // empty sum. Two rows of 10 make 20 after one column and 40 after two.
  EXPECT_EQ(std::vector(linear.row(2), linear.row(3)),
            std::vector({0, 0, 0, 0, 20, 40, 60, 0, 40, 80, 120, 0}));
  EXPECT_EQ(std::vector(squared.row(1) + 8, squared.row(2)), std::vector({200, 800, 1800, 0}));
  // The arguments are a first row and a number of rows. Summing begins anew at the first row, so
  // the result holds one row of pixels.
  image.integralImages(1, 1, linear, squared);
  EXPECT_EQ(std::vector(linear.row(1), linear.row(2)),
            std::vector({0, 0, 0, 0, 10, 20, 30, 0, 20, 40, 60, 0}));
  EXPECT_FATAL(image.integralImages(1, 2, linear, squared));
  // The data still holds two rows, so the claimed height no longer fits it.
  image.height = 3;
  EXPECT_FATAL(image.integralImages(0, 3, linear, squared));
}

TEST(Image3C, NeedsAColourForEachPixel) {
  kim_SegmLCByteImage coarse;
  coarse.setImages(krt_new<kim_ByteImage>(8, 8), krt_new<kim_UVByteImage>(4, 4));
  EXPECT_FATAL(Sampled(coarse, {0, 0, 8, 8}, 1));
  EXPECT_FATAL(qcf_Image3C().copy(coarse));
  EXPECT_FATAL(Sampled(coarse.y(), {0, 0, 8, 8}, 1));
}

}  // namespace
