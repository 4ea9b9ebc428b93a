/*
 * Compares kim_warp and kim_warpUV with plainWarp, a slow model of the same integer arithmetic,
 * and with pixels worked out by hand. The random test draws a picture and a map, runs both ways
 * and demands equal bytes; colour is split into two planes so that the grey model serves for it
 * too. The smaller tests pin the edges: maps without a usable inverse, very wide pictures and the
 * rounding of nearest sampling. Relative rectangles are checked last.
 */
#include "image/preprocess/warp.h"

#include <cmath>

#include "../pixels.h"
#include "image/preprocess/relative_rect.h"
#include "plain_warp.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"
#include "tensor/float2d_alt.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Takes the matrix row by row and the offset last, although kts_Float2DAlt is built from the
// offset first.
kts_Float2DAlt mapOf(float xx, float xy, float yx, float yy, float x, float y) {
  return {kts_Float2DVec(x, y), kts_Float2DMat(xx, xy, yx, yy)};
}

// The whole warp on one plane, step by step: the part under the patch is halved on its own, then
// every pixel is sampled by itself.
Bytes plainWarp(Bytes picture, int32_t w, int32_t h, const kts_Float2DAlt& map, int32_t width,
                int32_t height, float distance, bool bilinear) {
  // The map leads from picture to patch, so its inverse says where each patch pixel is read.
  kts_Float2DAlt back = map;
  back.invert();
  // 16.16 fixed point: 1.25 becomes 81920. Both sides must round alike here, or the bits drift
  // apart along a row.
  const auto fixed = [](float value) { return int32_t(value * 65536 + 0.5f); };
  PlainWarp grid = {fixed(back.mat.xx), fixed(back.mat.xy), fixed(back.mat.yx),
                    fixed(back.mat.yy), fixed(back.vec.x),  fixed(back.vec.y)};
  // One patch column moves the source by (xx, yx) and one row by (xy, yy). The shorter of these
  // two moves decides, so the picture is not halved for the sake of one stretched direction.
  const int32_t step = std::min(std::max(std::abs(grid.xx), std::abs(grid.yx)),
                                std::max(std::abs(grid.xy), std::abs(grid.yy)));
  // With distance 2 and a step of 5 pixels, 5 and 2.5 are too long and 1.25 is not, so there are
  // two halvings. Distance 0 turns halving off. The second loop leaves at least two pixels each
  // way.
  int32_t halvings = 0;
  while (distance > 0 && int32_t(distance * 65536) < step >> halvings) ++halvings;
  while (halvings > 0 && (w >> halvings < 2 || h >> halvings < 2)) --halvings;
  // The box around the four mapped corners; starting it inverted lets the first corner set it. The
  // end is x + 2 because it is exclusive and bilinear sampling also reads the right neighbour. A
  // patch beside the picture gives an empty box, which brings halvings down to 0.
  int32_t x0 = w, x1 = 0, y0 = h, y1 = 0;
  for (const int32_t i : {0, width})
    for (const int32_t j : {0, height}) {
      const int32_t x = (grid.x + grid.xx * i + grid.xy * j) >> 16;
      const int32_t y = (grid.y + grid.yx * i + grid.yy * j) >> 16;
      x0 = std::min(x0, std::clamp(x, 0, w));
      x1 = std::max(x1, std::clamp(x + 2, 0, w));
      y0 = std::min(y0, std::clamp(y, 0, h));
      y1 = std::max(y1, std::clamp(y + 2, 0, h));
    }
  while (halvings > 0 && (x1 - x0) >> halvings < 2) --halvings;
  while (halvings > 0 && (y1 - y0) >> halvings < 2) --halvings;
  // Cutting comes before halving, since x0 and y0 decide which pixels are paired. The origin must
  // move by the same corner, and then origin and steps shrink with the picture.
  if (halvings > 0) {
    Bytes part;
    for (int32_t y = y0; y < y1; ++y)
      part.insert(part.end(), &picture[y * w + x0], &picture[y * w + x0] + (x1 - x0));
    picture = part;
    w = x1 - x0;
    h = y1 - y0;
    grid.x = (grid.x - x0 * 65536) >> halvings;
    grid.y = (grid.y - y0 * 65536) >> halvings;
    for (int32_t* c : {&grid.xx, &grid.xy, &grid.yx, &grid.yy}) *c >>= halvings;
  }
  for (; halvings > 0; --halvings) {
    Bytes half;
    for (int32_t y = 0; y + 1 < h; y += 2)
      for (int32_t x = 0; x + 1 < w; x += 2) {
        const uint8_t* p = &picture[y * w + x];
        // A rounded mean with halves going up: 1, 1, 2, 2 sum to 6, and (6 + 2) >> 2 is 2. An odd
        // last row or column is dropped.
        half.push_back(uint8_t((p[0] + p[1] + p[w] + p[w + 1] + 2) >> 2));
      }
    picture = half;
    w /= 2;
    h /= 2;
  }
  Bytes patch(size_t(width) * height);
  if (bilinear) {
    grid.run(picture.data(), w, h, patch.data(), width, height);
  } else {
    for (int32_t j = 0; j < height; ++j)
      for (int32_t i = 0; i < width; ++i) {
        // Rounds to the nearest pixel, halves up: 0.5 is 32768, which gives (1 + 1) >> 1 = 1,
        // while anything below it gives 0. Positions outside are then clamped to the border.
        const int32_t x = (((grid.x + grid.xx * i + grid.xy * j) >> 15) + 1) >> 1;
        const int32_t y = (((grid.y + grid.yx * i + grid.yy * j) >> 15) + 1) >> 1;
        patch[j * width + i] = picture[std::clamp(y, 0, h - 1) * w + std::clamp(x, 0, w - 1)];
      }
  }
  return patch;
}

Bytes plane(const kim_UVByteImage& image, int channel) {
  Bytes bytes;
  for (const kbs_UV& pixel : pixelsOf(image)) bytes.push_back(channel == 0 ? pixel.u : pixel.v);
  return bytes;
}

TEST(Warp, GivesTheBitsOfThePlainLoopForAnyMap) {
  atEveryVectorLevel([] {
    // Seeded inside the lambda, so each vector level meets the same rounds.
    std::mt19937 random(7);
    const auto between = [&](float low, float high) {
      return std::uniform_real_distribution<float>(low, high)(random);
    };
    // Shared by all rounds, so what a larger picture left in it must not show in a later patch.
    kbs_ByteArr work;
    for (int round = 0; round < 3000; ++round) {
      // Every third round is at most 8 wide and every fifth at most 8 high, where the limits on
      // halving take hold.
      const int32_t w = 1 + int32_t(random() % (round % 3 == 0 ? 8 : 300));
      const int32_t h = 1 + int32_t(random() % (round % 5 == 0 ? 8 : 200));
      const int32_t width = 1 + int32_t(random() % (round % 50 == 0 ? 600 : 70));
      const int32_t height = 1 + int32_t(random() % 40);
      const float angle = between(-4, 4);
      const float scale = std::exp(between(-3, 1.5));
      const float skew = between(-0.5, 0.5);
      // The determinant is scale² · (1 - skew · sin(angle)), at least half of scale², so the
      // inverse exists in every round.
      const kts_Float2DMat mat(scale * std::cos(angle), scale * (skew - std::sin(angle)),
                               scale * std::sin(angle), scale * std::cos(angle));
      // A random point of the picture is put at the middle of the patch, so the two overlap.
      const kts_Float2DVec centre = mat.map({between(0, float(w)), between(0, float(h))});
      const kts_Float2DAlt map({float(width) / 2 - centre.x, float(height) / 2 - centre.y}, mat);
      const float distance = std::vector<float>{0, 1, 2, 3}[random() % 4];
      const std::string message = "round " + std::to_string(round);

      const kim_ByteImage grey = randomGrey(w, h, random());
      for (const bool bilinear : {true, false}) {
        kim_ByteImage patch;
        kim_warp(patch, grey, map, width, height, work, distance, bilinear);
        ASSERT_EQ(pixelsOf(patch),
                  plainWarp(pixelsOf(grey), w, h, map, width, height, distance, bilinear))
            << message;
        // Source and result are one image here, and no work array is passed; the bytes must stay
        // the same.
        kim_ByteImage itself = grey;
        kim_warp(itself, itself, map, width, height, distance, bilinear);
        ASSERT_EQ(pixelsOf(itself), pixelsOf(patch)) << message;
      }
      kim_UVByteImage colour(w, h);
      for (int32_t i = 0; i < colour.size(); ++i)
        colour.data()[i] = {uint8_t(random()), uint8_t(random())};
      kim_UVByteImage patch;
      kim_warpUV(patch, colour, map, width, height, work, distance, true);
      for (const int channel : {0, 1})
        ASSERT_EQ(plane(patch, channel),
                  plainWarp(plane(colour, channel), w, h, map, width, height, distance, true))
            << message;
    }
  });
}

TEST(Warp, IsBlackWithoutPictureOrInverse) {
  const kim_ByteImage grey = randomGrey(5, 4);
  const float infinite = HUGE_VALF;
  // In order: determinant 1 · 4 - 2 · 2 = 0, a zero row, an infinite entry, a NaN offset, an
  // offset far beyond fixed point, and a determinant of 1e-60 that underflows to 0 as a float.
  const kts_Float2DAlt maps[] = {mapOf(1, 2, 2, 4, 0, 0),        mapOf(0, 0, 0, 1, 0, 0),
                                 mapOf(infinite, 0, 0, 1, 0, 0), mapOf(1, 0, 0, 1, NAN, 0),
                                 mapOf(1, 0, 0, 1, 1e9f, 0),     mapOf(1e-30f, 0, 0, 1e-30f, 0, 0)};
  for (const kts_Float2DAlt& map : maps) {
    kim_ByteImage patch;
    kim_warp(patch, grey, map, 3, 2, 2, true);
    EXPECT_EQ(pixelsOf(patch), Bytes(6, 0));
  }
  kim_ByteImage patch;
  kim_warp(patch, kim_ByteImage(), mapOf(1, 0, 0, 1, 0, 0), 3, 2, 2, false);
  EXPECT_EQ(pixelsOf(patch), Bytes(6, 0));
}

TEST(Warp, ReachesTheFarEndOfWidePictures) {
  const kim_ByteImage wide = randomGrey(70000, 3);
  // A signed 16.16 number ends at 32768, which the second row of pixels crosses; the third crosses
  // 65536. The last runs past column 69999, which is then repeated.
  for (const float x : {0.0f, 32760.0f, 65530.0f, 69990.0f}) {
    kim_ByteImage patch;
    kim_warp(patch, wide, mapOf(1, 0, 0, 1, -x, 0), 40, 3, 2, true);
    for (int32_t y = 0; y < 3; ++y)
      for (int32_t i = 0; i < 40; ++i)
        ASSERT_EQ(patch(i, y), wide(std::min(int32_t(x) + i, 69999), y)) << x;
  }
}

TEST(Warp, NearestRoundsHalvesUp) {
  const kim_ByteImage grey = imageOf<kim_ByteImage>(4, 1, {10, 20, 30, 40});
  kim_ByteImage patch;
  // The inverse adds 0.5, so the pixels are read at 0.5, 1.5 and 2.5, which round to 1, 2 and 3.
  kim_warp(patch, grey, mapOf(1, 0, 0, 1, -0.5f, 0), 3, 1, 0, false);
  EXPECT_EQ(pixelsOf(patch), Bytes({20, 30, 40}));
  kim_warp(patch, grey, mapOf(1, 0, 0, 1, -0.499f, 0), 3, 1, 0, false);
  EXPECT_EQ(pixelsOf(patch), Bytes({10, 20, 30}));
}

TEST(Warp, OfColourIsOnlyBilinear) {
  const kim_UVByteImage colour(2, 2);
  kim_UVByteImage patch;
  EXPECT_FATAL(kim_warpUV(patch, colour, mapOf(1, 0, 0, 1, 0, 0), 2, 2, 2, false));
}

TEST(RelativeRect, MovesEachSideByItsFraction) {
  const kts_IntRect part = kim_relativeRect({10, 20, 110, 220}, {0.25f, 0.5f, 0.75f, 1});
  EXPECT_EQ(part.vecMin, kts_Int2DVec(35, 120));
  EXPECT_EQ(part.vecMax, kts_Int2DVec(85, 220));
  // Each side moves from its own place and the move is cut toward zero: the right side goes by 7 ·
  // (0.6 - 1) = -2.8, so 7 - 2 = 5, where rounding down 4.2 would give 4.
  const kts_IntRect cut = kim_relativeRect({0, 0, 7, 7}, {0.4f, -0.4f, 0.6f, 1.4f});
  EXPECT_EQ(cut.vecMin, kts_Int2DVec(2, -2));
  EXPECT_EQ(cut.vecMax, kts_Int2DVec(5, 9));
  EXPECT_TRUE(kim_relativeFloatRect({10, 20, 110, 220}, {0.125f, 0.5f, 0.75f, 1}) ==
              kts_FloatRect(22.5f, 120, 85, 220));
}

}  // namespace
