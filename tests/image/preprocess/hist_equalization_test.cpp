/*
 * Checks histogram equalization against a plain model that replaces each pixel by its rank, scaled
 * to 255. A predicate tells the model which pixels are counted, so the same function covers the
 * whole image, a rectangle and an outline, while the ranks are applied to the full picture. Random
 * pictures and shapes go through both and must agree exactly. Smaller cases fix what happens to
 * empty shapes, other image types and the stream form.
 */
#include "image/preprocess/hist_equalization.h"

#include "../pixels.h"
#include "kernel/basic/string.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"
#include "tensor/polygon.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Every pixel's rank among those that `counts` chooses.
template <class Counts>
Bytes ranks(const kim_ByteImage& image, const Counts& counts) {
  // 64 bits are needed for 255 * levels: at 3001 by 3001 pixels the product reaches about 2.3e9,
  // beyond int32_t.
  int64_t levels[256] = {};
  int64_t total = 0;
  for (int32_t y = 0; y < image.height(); ++y)
    for (int32_t x = 0; x < image.width(); ++x)
      if (counts(x, y)) {
        ++levels[image(x, y)];
        ++total;
      }
  // Turns counts into the number of counted pixels at or below each level. For 0, 200, 200, 0
  // level 0 has 2 of 4, which gives 255 * 2 / 4 = 127, and level 200 has 4, which gives 255.
  for (int i = 1; i < 256; ++i) levels[i] += levels[i - 1];
  Bytes result;
  // If nothing was counted the whole result is 0, which also avoids a division by zero.
  for (const uint8_t pixel : pixelsOf(image))
    result.push_back(total == 0 ? 0 : uint8_t(255 * levels[pixel] / total));
  return result;
}

TEST(HistEqualization, GivesEachLevelItsRank) {
  atEveryVectorLevel([] {
    const struct {
      Bytes pixels;
      Bytes equalized;
    } cases[] = {{{7, 7, 7}, {255, 255, 255}}, {{0, 200, 200, 0}, {127, 255, 255, 127}}, {{}, {}}};
    for (const auto& [pixels, equalized] : cases) {
      kim_ByteImage image = imageOf<kim_ByteImage>(int32_t(pixels.size()), 1, pixels);
      // Source and target are the same image, so the counting must be finished before the first
      // pixel is overwritten.
      kim_HistEqualization().equalize(image, image);
      EXPECT_EQ(pixelsOf(image), equalized);
    }
    // Both ways to count, and more pixels than 2^31 / 255.
    for (const int32_t side : {37, 131, 750, 3001}) {
      const kim_ByteImage image = randomGrey(side, side, uint32_t(side));
      kim_ByteImage result;
      kim_HistEqualization().equalize(image, result);
      ASSERT_TRUE(pixelsOf(result) == ranks(image, [](int32_t, int32_t) { return true; })) << side;
    }
  });
}

TEST(HistEqualization, LearnsFromARectangleOnly) {
  const kim_ByteImage image = randomGrey(60, 50);
  // Besides ordinary rectangles these cover ones cut by the picture, wholly outside it, reversed,
  // and with a width that overflows int32_t.
  const kts_IntRect rects[] = {{10, 5, 30, 40},     {0, 0, 60, 50},   {-20, 30, 1000, 1000},
                               {70, 10, 90, 20},    {20, 20, 10, 30}, {5, 5, INT32_MIN, 9},
                               {-50, -50, -20, -20}};
  for (const kts_IntRect& rect : rects) {
    kim_ByteImage result;
    kim_HistEqualization().equalizeRect(image, rect, result);
    EXPECT_EQ(pixelsOf(result), ranks(image, [&](int32_t x, int32_t y) {
                return rect.inside(x, y) && x < 59 && y < 49;  // never the last column and row
              }));
  }
  kim_ByteImage result;
  // A rectangle of zero width returns the source unchanged. One that merely misses the picture
  // gives 0 everywhere, as the model does above.
  kim_HistEqualization().equalizeRect(image, {3, 3, 3, 9}, result);
  EXPECT_EQ(pixelsOf(result), pixelsOf(image));
}

TEST(HistEqualization, LearnsFromAnOutlineOnly) {
  const kim_ByteImage image = randomGrey(60, 50);
  std::mt19937 random(3);
  for (int round = 0; round < 200; ++round) {
    kts_FloatPolygon polygon(3 + int32_t(random() % 6));
    for (kts_Float2DVec& p : polygon)  // often right on pixels
      p = {float(random() % 320) / 4 - 10, float(random() % 280) / 4 - 10};
    // The model would give 0 for an outline without area. The two-corner case after the loop shows
    // a different result, the unchanged source.
    if (polygon.area() == 0) continue;
    const kts_IntRect box(polygon.boundingRect());
    kim_ByteImage result;
    kim_HistEqualization().equalizePolygon(image, polygon, result);
    ASSERT_EQ(pixelsOf(result), ranks(image,
                                      [&](int32_t x, int32_t y) {
                                        return box.inside(x, y) && x < 59 && y < 49 &&
                                               polygon.inside(float(x), float(y));
                                      }))
        << round;
  }
  kim_ByteImage result;
  kim_HistEqualization().equalizePolygon(image, kts_FloatPolygon(2), result);
  EXPECT_EQ(pixelsOf(result), pixelsOf(image));
}

TEST(HistEqualization, TakesTheGreyFormOfOtherImages) {
  // 20 and 20.25 fall on the same grey level, so the ranks are 1, 4, 2 and 4 of 4.
  const kim_FloatImage image = imageOf<kim_FloatImage>(4, 1, {1.5f, 20, 3, 20.25f});
  kim_ByteImage result;
  kim_HistEqualization().equalize(image, result);
  EXPECT_EQ(pixelsOf(result), Bytes({63, 255, 127, 255}));
  kim_FloatImage wrong;
  EXPECT_FATAL(kim_HistEqualization().equalize(image, wrong));
}

TEST(HistEqualization, StreamsItsVersionAlone) {
  kim_HistEqualization equalization;
  kbs_String text;
  equalization.writeToString(text);
  EXPECT_STREQ(text.c_str(), "kim_HistEqualization 1.00 ");
  equalization.readFromString(text);
  // Another version number than the written 1.00 is fatal.
  EXPECT_FATAL(equalization.readFromString("kim_HistEqualization 1.01 "));
}

}  // namespace
