/*
 * Checks the fading of a picture's background towards an average grey, by a constant factor for
 * each pixel of distance from a core. The core is given as an outline, as a margin along the
 * picture's border, or as a rectangle with a margin. For each form the tests work out the distance
 * and the average from plain geometry, pass them to one shared formula and compare the pixels.
 * Further cases cover extreme factors and sizes, images that are refused, and the text form of the
 * settings.
 */
#include "image/preprocess/tone_down.h"

#include <cmath>

#include "../pixels.h"
#include "kernel/basic/string.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/messages.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "tensor/double_points.h"
#include "tensor/polygon.h"

namespace {

kts_IntPolygon outline(const std::vector<kts_Int2DVec>& points) {
  kts_IntPolygon polygon{int32_t(points.size())};
  std::copy(points.begin(), points.end(), polygon.begin());
  return polygon;
}

// The pixel keeps 0.8 to the power of the distance, and the average fills the rest. With 250,
// distance 10 and average 50 the weight is about 0.107, which gives about 71.5. The factor 0.8 is
// the default one, so tests that set another factor can't use this.
double faded(double pixel, double distance, double average) {
  const double weight = std::pow(0.8, distance);
  return pixel * weight + (1 - weight) * average;
}

// A picture of 50 with brighter lines through it, so the average outside is 50.
template <class Image>
Image crossedLines() {
  Image image(100, 80);
  image.fill(50);
  for (int32_t x = 0; x < 100; ++x) image(x, 40) = 250;
  // Drawn second, so the crossing at (50, 40) holds 150 and not 250.
  for (int32_t y = 0; y < 80; ++y) image(50, y) = 150;
  return image;
}

TEST(ToneDownPolygon, FadesWithTheDistanceFromEachSide) {
  const kts_IntPolygon face = outline({{30, 20}, {70, 20}, {70, 60}, {30, 60}});
  const kim_FloatImage image = crossedLines<kim_FloatImage>();
  kim_FloatImage result;
  kim_ToneDownBckSpp().suppress(image, face, result);
  for (int32_t x = 0; x < 100; ++x) {
    // Inside the face both differences are negative and the 0 wins, so those pixels must stay as
    // they are.
    const int32_t distance = std::max({30 - x, 0, x - 70});
    // The crossing belongs to the other line and would not match 250.
    if (x == 50) continue;
    EXPECT_NEAR(result(x, 40), faded(250, distance, 50), 1e-3) << x;
  }
  for (int32_t y = 0; y < 80; ++y) {
    const int32_t distance = std::max({20 - y, 0, y - 60});
    if (y == 40) continue;
    EXPECT_NEAR(result(50, y), faded(150, distance, 50), 1e-3) << y;
  }
  // The same in grey, cut to whole levels, whichever way round the outline runs, and in place.
  kim_ByteImage grey = crossedLines<kim_ByteImage>();
  kim_ByteImage greyResult;
  kim_ToneDownBckSpp().suppress(grey, face, greyResult);
  // The faded value of about 71.5 is cut to 71, not rounded.
  EXPECT_EQ(greyResult(80, 40), int32_t(faded(250, 10, 50)));
  EXPECT_EQ(greyResult(50, 40), 150);
  // This call overwrites its source, so the result in greyResult had to be made from the unchanged
  // picture first.
  kim_ToneDownBckSpp().suppress(grey, outline({{30, 60}, {70, 60}, {70, 20}, {30, 20}}), grey);
  EXPECT_TRUE(grey.equal(greyResult));
  // The source may be of another type.
  kim_ToneDownBckSpp().suppress(image, face, greyResult);
  EXPECT_TRUE(grey.equal(greyResult));
}

// Outside a convex outline, the distance of a pixel is the largest of those from the sides.
TEST(ToneDownPolygon, FadesAllAroundTheFaceWhereverItLies) {
  const struct {
    const char* what;
    std::vector<kts_Int2DVec> face;  // clockwise
  } cases[] = {
      {"a bisector passes a corner of the picture",
       {{20, 25}, {40, 10}, {75, 20}, {80, 55}, {55, 75}, {25, 60}}},
      {"cut by the picture", {{-40, 0}, {110, 30}, {50, 110}, {-40, 90}}},
      {"a corner repeated", {{30, 20}, {70, 20}, {70, 20}, {50, 60}, {30, 20}}},
  };
  for (const auto& [what, face] : cases) {
    kim_FloatImage image(100, 80);
    image.fill(100);
    // With zeros at the corners the average is 0 and the expected pixel is simply its old value
    // times the weight. Corners outside the picture can't be set and must not count either.
    for (const kts_Int2DVec& p : face)
      if (kts_IntRect(0, 0, 100, 80).inside(p.x, p.y)) image(p.x, p.y) = 0;  // the average
    kim_ToneDownBckSpp suppressor;
    suppressor.pixelAvgType = kim_PIXEL_AVG_NODES;
    kim_FloatImage result;
    suppressor.suppress(image, outline(face), result);
    for (int32_t y = 0; y < 80; ++y)
      for (int32_t x = 0; x < 100; ++x) {
        double distance = 0;
        for (size_t i = 0; i < face.size(); ++i) {
          const kts_Double2DVec from(face[i]);
          const kts_Double2DVec side = kts_Double2DVec(face[(i + 1) % face.size()]) - from;
          // A repeated corner makes a side of length 0, which has no direction and would divide by
          // zero below.
          if (side.norm() == 0) continue;
          // With y pointing down and the corners clockwise, this normal points out of the face.
          // The side from (30, 20) to (70, 20) gives (0, -1), so a pixel at y = 15 lies 5 outside.
          const kts_Double2DVec outwards(side.y / side.norm(), -side.x / side.norm());
          distance = std::max(distance, outwards.dot(kts_Double2DVec(x, y) - from));
        }
        // Short rows fade a little too slowly. A gap would be off by up to 100.
        ASSERT_NEAR(result(x, y), faded(image(x, y), distance, 0), 10)
            << what << " " << x << " " << y;
      }
  }
}

TEST(ToneDownPolygon, TakesTheAverageFromTheCorners) {
  kim_FloatImage image = crossedLines<kim_FloatImage>();
  image(30, 20) = 10;
  image(70, 20) = 20;
  image(70, 60) = 60;
  kim_ToneDownBckSpp suppressor;
  suppressor.pixelAvgType = kim_PIXEL_AVG_NODES;
  kim_FloatImage result;
  suppressor.suppress(image, outline({{30, 20}, {70, 20}, {70, 60}}), result);
  // The corners 10, 20 and 60 have the mean 30, and column 90 is 20 pixels from the side at x =
  // 70.
  EXPECT_NEAR(result(90, 40), faded(250, 20, 30), 1e-3);
  // The value 2 names no kind of average, and that is noticed when the filter runs.
  suppressor.pixelAvgType = 2;
  EXPECT_FATAL(suppressor.suppress(image, outline({{30, 20}, {70, 20}, {70, 60}}), result));
}

TEST(ToneDownPolygon, NeverTurnsWhiteIntoBlack) {
  kim_ByteImage white(120, 90);
  white.fill(255);
  std::mt19937 random(5);
  for (int round = 0; round < 500; ++round) {
    // From 0 to 8 corners, so empty, single-point and crossing outlines occur too.
    kts_IntPolygon polygon(int32_t(random() % 9));
    // Every seventh round takes coordinates from -25000 up to 79999, so that sides are very long
    // and mostly outside the picture.
    const int32_t spread = round % 7 == 0 ? 100000 : 200;
    for (kts_Int2DVec& p : polygon)
      p = {int32_t(random() % spread) - spread / 5, int32_t(random() % spread) - spread / 4};
    kim_ByteImage image = white;
    for (int32_t x = 0; x < 120; ++x) image(x, 0) = 0;  // an average below white
    kim_ToneDownBckSpp().suppress(image, polygon, image);
    // Starts after the blackened first row. A faded pixel lies between the average and 255, so a 0
    // here means that a value has left that range and wrapped.
    for (int32_t i = 120; i < image.size(); ++i) ASSERT_GT(image.data()[i], 0) << round;
  }
}

TEST(ToneDownPolygon, KeepsItsSlopeInWidePictures) {
  kim_FloatImage image(3000, 60);
  image.fill(50);
  for (int32_t x = 0; x < 3000; ++x) image(x, 30) = 250;
  kim_ToneDownBckSpp suppressor;
  // A slope derived from the weight at the far end of a row would be lost, because 0.5 to the
  // power of 1500 is below the smallest double.
  suppressor.setFactor(0.5);  // to the power of 1500 it is 0
  kim_FloatImage result;
  suppressor.suppress(image, outline({{2900, 20}, {2950, 20}, {2950, 40}, {2900, 40}}), result);
  // One pixel outside the face half of the line remains: 250 / 2 + 50 / 2 = 150. The left side has
  // 2900 columns to fade over, the right one fewer than 50.
  EXPECT_NEAR(result(2899, 30), 150, 1e-3);
  EXPECT_NEAR(result(2951, 30), 150, 1e-3);
}

TEST(ToneDownPolygon, GivesTheSameEverywhere) {
  const kts_IntPolygon faces[] = {
      outline({{40, 10}, {75, 20}, {80, 55}, {55, 75}, {25, 60}, {20, 25}}),
      outline(
          {{-10, 30}, {60, -20}, {70, 50}, {110, 90}, {30, 60}}),  // leaves the picture, bent in
      outline({{90, 70}, {95, 75}, {97, 60}})};
  std::vector<double> pixels;
  for (const kts_IntPolygon& face : faces) {
    kim_FloatImage result;
    kim_ToneDownBckSpp().suppress(noisePicture(100, 80), face, result);
    // The pixels of the three faces form one list, so the order of the faces is part of what is
    // compared.
    pixels.insert(pixels.end(), result.data(), result.data() + result.size());
  }
  expectNear("tone down around outlines", pixels, 1e-6);
}

TEST(ToneDownBorder, FadesRingByRing) {
  for (const int32_t margin : {-3, 0, 1, 4, 10, 60}) {
    const kim_FloatImage image = randomFloats(41, 30);
    kim_FloatImage result;
    kim_ToneDownBckSpp().suppress(image, margin, result);
    // The margin is limited to half the shorter side, 30 / 2 = 15. Negative margins act like 0 and
    // change nothing.
    const int32_t m = std::clamp(margin, 0, 15);
    // The average comes from a ring of pixels at depth m, but no deeper than 7.
    const int32_t d = std::min(m, 7);
    double sum = 0;
    int32_t count = 0;
    const auto add = [&](int32_t x, int32_t y) {
      sum += image(x, y);
      ++count;
    };
    // The sums leave out a few pixels of that ring. At depth 7 it ends at column 33 and row 22,
    // yet x stops at 32 and y at 20. The test must count the same pixels as the filter, or its
    // average would be slightly off.
    for (int32_t x = d; x <= 41 - d - 2; ++x) add(x, d), add(x, 29 - d);
    for (int32_t y = d + 1; y <= 30 - d - 3; ++y) add(d, y), add(40 - d, y);
    for (int32_t y = 0; y < 30; ++y)
      for (int32_t x = 0; x < 41; ++x) {
        const int32_t ring = std::min({x, y, 40 - x, 29 - y});
        // With margin 4 a pixel on the edge has distance 4 and one in ring 3 has distance 1. From
        // ring 4 inwards nothing changes.
        const double expected = faded(image(x, y), std::max(m - ring, 0), sum / count);
        ASSERT_NEAR(result(x, y), ring < m ? expected : image(x, y), 0.05) << margin;
      }
  }
}

TEST(ToneDownBorder, KeepsItsSlopeInWideMargins) {
  kim_ByteImage image(3000, 3000);
  image.fill(200);
  for (int32_t y = 0; y < 3000; ++y) image(1499, y) = 0;
  kim_ToneDownBckSpp suppressor;
  suppressor.setFactor(0.5);  // to the power of 1500 it is 0
  suppressor.suppress(image, 1500);
  // This pixel is in ring 1499, one step from the untouched centre. Half of its 0 and half of an
  // average close to 200 make about 100.
  EXPECT_NEAR(image(1499, 1500), 100, 1);
}

TEST(ToneDownRect, FadesAroundTheCore) {
  const struct {
    kts_IntRect rect;
    int32_t margin;
  } cases[] = {{{10, 8, 30, 25}, 4},      {{10, 8, 30, 25}, 100}, {{-20, -10, 20, 12}, 3},
               {{35, 5, 80, 60}, 5},      {{0, 0, 41, 30}, 8},    {{50, 40, 70, 70}, 2},
               {{-90, -80, -60, -50}, 5}, {{10, 8, 30, 25}, -4}};
  for (const auto& [rect, margin] : cases) {
    kim_FloatImage image(41, 30);
    image.fill(80);
    image(20, 16) = 240;
    image(3, 27) = 10;
    image(40, 0) = 200;  // mostly outside the ring of the average
    kim_FloatImage result;
    kim_ToneDownBckSpp().suppress(image, rect, margin, result);
    // The margin is limited to half of each side: 100 on a rectangle of 20 by 17 becomes 8. A
    // negative margin isn't raised to 0, so -4 makes the core larger than the rectangle.
    const int32_t m = std::min({margin, rect.width() >> 1, rect.height() >> 1});
    const kts_IntRect core(rect.vecMin.x + m, rect.vecMin.y + m, rect.vecMax.x - m,
                           rect.vecMax.y - m);
    // Without a ring in the picture its frame counts, corners twice.
    const bool outside = rect.vecMin.x >= 41 || rect.vecMax.x < 0;
    // The frame has 2 * 41 + 2 * 30 = 142 entries. All are 80 except the corner of 200, which
    // exceeds that by 120 and is counted twice.
    const double average = outside ? 80 + 120 * 2.0 / 142 : 80;
    for (const kts_Int2DVec& p : {kts_Int2DVec(20, 16), kts_Int2DVec(3, 27), kts_Int2DVec(40, 0)}) {
      // The distance is already 1 on the lower bound of the core and on its upper bound. For a
      // core from 14 to 26, columns 15 to 25 have distance 0, and column 3 has 12.
      const int32_t distance = std::max({core.vecMin.x + 1 - p.x, p.x - core.vecMax.x + 1,
                                         core.vecMin.y + 1 - p.y, p.y - core.vecMax.y + 1, 0});
      EXPECT_NEAR(result(p.x, p.y), faded(image(p.x, p.y), distance, average), 1e-3)
          << rect.vecMin.x << " " << margin << " " << p.x;
    }
  }
}

TEST(ToneDown, ChangesNothingWithoutAFactorBetweenNoneAndAll) {
  const kim_ByteImage image = noisePicture(40, 30);
  // NAN compares false with everything, so a check that only looks for values too low or too high
  // would let it through.
  for (const double factor : {0.0, 1.0, -0.5, 1.25, double(NAN), double(INFINITY)}) {
    kim_ToneDownBckSpp suppressor;
    suppressor.setFactor(factor);
    kim_ByteImage results[3];
    suppressor.suppress(image, outline({{10, 10}, {30, 10}, {20, 25}}), results[0]);
    suppressor.suppress(image, 5, results[1]);
    suppressor.suppress(image, kts_IntRect(10, 10, 30, 20), 2, results[2]);
    for (const kim_ByteImage& result : results) EXPECT_TRUE(result.equal(image)) << factor;
  }
}

TEST(ToneDown, RefusesOtherImages) {
  kim_UVByteImage colour(20, 20);
  kim_FloatImage floats(20, 20);
  kim_ToneDownBckSpp suppressor;
  EXPECT_FATAL(suppressor.suppress(colour, 5));
  // The form that works in place refuses a float picture, although floats are accepted above with
  // a separate result.
  EXPECT_FATAL(suppressor.suppress(floats, outline({{1, 1}, {9, 1}, {5, 9}})));
  EXPECT_FATAL(suppressor.setParam());
}

TEST(ToneDown, ReadsFilesFromBeforeItWasStored) {
  kim_ToneDownBckSpp suppressor;
  kbs_String text;
  suppressor.writeToString(text);
  EXPECT_STREQ(text.c_str(),
               "kim_ToneDownBckSpp 1.00 tone decrease factor per pixel = 0.8\n"
               "pixel average type = PixelAvgBackground\n");
  // Static, so that the handler can count without capturing anything. It is set to 0 separately
  // because a static keeps its value if the test runs again in the same process.
  static int warnings;
  warnings = 0;
  krt_warningHandler = [](const char*) { ++warnings; };
  // Differs from the default 0.8, so the check below can tell settings left alone from settings
  // reset.
  suppressor.setFactor(0.5);
  const std::string old = "histogram equalization: kim_HistEqualization 1.00 ";
  ksm_MemInStream in(old.c_str(), int32_t(old.size()), ksm_TEXT);
  // The stream starts with the keyword of another object. Reading must warn once, keep the current
  // settings and consume nothing.
  suppressor.read(in);
  krt_warningHandler = nullptr;
  EXPECT_EQ(warnings, 1);
  EXPECT_EQ(suppressor.toneDecreaseFactor, 0.5);
  // Succeeds only if the keyword is still in the stream, ready for whoever reads the next object.
  in.expectKeyword("histogram equalization:");
}

}  // namespace
