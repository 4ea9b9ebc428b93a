/*
 * Tests the window scan, the suppression of overlaps and the local search without any picture
 * content. FormulaFeature replaces a real feature: it computes a score from the window's place,
 * scale and mirror mode, counts the windows for each scale and reports those that leave the image.
 * The integral images therefore matter just for their size. Since the score's peak is known, the
 * expected windows can be worked out by hand.
 */
#include "rectfeature/scan/scan.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <functional>
#include <map>

#include "rectfeature/landmark/local_search.h"
#include "rectfeature/scan/suppression.h"
#include "support/expect_fatal.h"

namespace {

// Scores windows by a formula, and fails the test for one that doesn't lie in the image.
class FormulaFeature : public krf_ScanFeature {
 public:
  std::function<float(int32_t x, int32_t y, float scale, int32_t mode)> formula;
  kge_Cluster2D points;
  krf_ScanParam own;
  // Mutable because evaluate() is const. Tests that compare the counts have to clear them before
  // each scan.
  mutable std::map<float, int> windowsOfScale;

  // The points are 4 apart, so a smallest distance of 4 is scale 1, and the factor of 2 leads to
  // the scales 1, 2, 4 and so on. The default score of -1 is never a hit.
  FormulaFeature() {
    points.append({2, 2});
    points.append({6, 2});
    own.minRefDistance = 4;
    own.scaleStepFactor = 2;
    formula = [](int32_t, int32_t, float, int32_t) { return -1.0f; };
  }

  const kge_Cluster2D& refCluster() const override { return points; }
  const krf_ScanParam& scanParam() const override { return own; }
  int32_t patchWidth() const override { return 9; }
  int32_t patchHeight() const override { return 6; }

  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                 int32_t mode) const override {
    // Bit 4 of the mode swaps width and height. The comparison is strict because the sum at the
    // window's far corner is read as well.
    EXPECT_TRUE(x >= 0 && x + std::lrint((mode & 4 ? 6 : 9) * scale) < integral.width());
    EXPECT_TRUE(y >= 0 && y + std::lrint((mode & 4 ? 9 : 6) * scale) < integral.height());
    ++windowsOfScale[scale];
    return formula(x, y, scale, mode);
  }
  float evaluate(const kim_IntImage& integral, int32_t x, int32_t y, float scale) const override {
    return evaluate(integral, x, y, scale, 0);
  }
};

// The score falls by 0.001 for each pixel away from the peak and by 1 from scale 1 to 2, so with
// small heights the larger scales can't win.
auto peakAt(int32_t peakX, int32_t peakY, float height) {
  return [=](int32_t x, int32_t y, float scale, int32_t) {
    return height - 0.001f * float(std::abs(x - peakX) + std::abs(y - peakY)) - (scale - 1);
  };
}

class WindowScan : public testing::Test {
 protected:
  WindowScan() {
    param.refGridBase = 1;
    param.maxRefDistance = 1e30f;
  }
  // With an overlap of 1 no window is suppressed. Returns the number of windows kept.
  int32_t scan(bool dense = false, float overlap = 1) {
    return krf_scan(integral, feature, param, windows, scores, overlap, dense);
  }

  kim_IntImage integral = kim_IntImage(49, 30);
  FormulaFeature feature;
  krf_ScanParam param;
  kts_Float3DVecArr windows;
  kbs_FloatArr scores;
};

TEST_F(WindowScan, VisitsTheFeaturesScalesWithinTheRange) {
  // The grid step is the distance between the points, 4 pixels at scale 1. A window 9 wide can
  // start at 0 to 39 in 49 columns, which gives 10 places, and at 0 to 23 in 30 rows, which gives
  // 6. At scale 2 the step is 8, with 4 * 3 places.
  const std::map<float, int> all = {{1, 10 * 6}, {2, 4 * 3}, {4, 1}};
  // The scales 1, 2 and 4 stand for distances of 4, 8 and 16. An upper limit of 16 leaves out 16
  // itself. If no size lies in the range, the next larger one is taken, 8 for the range from 5 to
  // 6, but 4 is too far from a range that ends at 1.5.
  const struct {
    const char* name;
    float smallest, largest;
    std::vector<float> scales;
  } cases[] = {
      {"no limits", 0, 1e30f, {1, 2, 4}},
      {"one scale inside", 5, 16, {2}},
      {"between two scales", 5, 6, {2}},
      {"a single size", 8, 8, {2}},
      {"just below the smallest", 3, 3, {1}},
      {"too small for the feature in any of its scales", 1, 1.5f, {}},
      {"beyond the image", 17, 20, {}},
  };
  for (const auto& [name, smallest, largest, scales] : cases) {
    param.minRefDistance = smallest;
    param.maxRefDistance = largest;
    feature.windowsOfScale.clear();
    scan();
    std::map<float, int> expected;
    for (const float scale : scales) expected[scale] = all.at(scale);
    EXPECT_EQ(feature.windowsOfScale, expected) << name;
  }
}

TEST_F(WindowScan, KeepsTheOrderInRowsOfAnyLength) {
  // Leaves 300 places in each of two rows, and none for scale 2, whose window is 12 high. A grid
  // base of 0 still moves on by one pixel.
  integral.setSize(309, 8);
  param.refGridBase = 0;
  feature.formula = [](int32_t x, int32_t y, float, int32_t) { return float(300 * y + x); };
  ASSERT_EQ(scan(), 599);  // A score of 0 is no hit.
  for (int32_t i = 0; i < 599; ++i) ASSERT_EQ(300 * windows[i].y + windows[i].x, i + 1);
  EXPECT_LT(scan(false, 0.25f), 100);
}

TEST_F(WindowScan, GivesTheBestGuessWhenNothingIsFound) {
  // The grid comes no closer than (12, 8), two steps from the peak, where the score is 0.0005 -
  // 0.002 and thus no hit. It is returned all the same as the best guess; the dense search then
  // reaches the peak itself.
  feature.formula = peakAt(13, 7, 0.0005f);
  ASSERT_EQ(scan(), 1);
  EXPECT_EQ(windows[0], kts_Float3DVec(12, 8, 1));
  ASSERT_EQ(scan(true), 1);
  EXPECT_EQ(windows[0], kts_Float3DVec(13, 7, 1));
  EXPECT_GT(scores[0], 0);

  param.minRefDistance = 40000;  // Such a window is too wide for 16 bits.
  ASSERT_EQ(scan(), 1);
  EXPECT_EQ(windows[0], kts_Float3DVec(0, 0, 1));
  EXPECT_EQ(scores[0], -FLT_MAX);

  // A single point has no distance to another, so there is no scale and not even a guess; the old
  // scores must go too.
  feature.points.setSize(1);
  EXPECT_EQ(scan(), 0);
  EXPECT_EQ(scores.size(), 0);
}

TEST_F(WindowScan, ScalesThatNeverGrowAreFatal) {
  feature.own.scaleStepFactor = 1;
  EXPECT_FATAL(scan());
  feature.own.scaleStepFactor = 2;
  // Doubling 0 gives 0 again, so the size would never grow. With an upper limit of 0 as well, the
  // scan ends without an error and gives its guess.
  feature.own.minRefDistance = 0;
  EXPECT_FATAL(scan());
  param.maxRefDistance = 0;
  EXPECT_EQ(scan(), 1);
}

TEST_F(WindowScan, TellsTheMirrorModeOfEachWindow) {
  kbs_IntArr modes, found;
  modes.append(1);
  modes.append(5);
  for (const float height : {0.0005f, -1.0f}) {
    // Only mode 5 can win, with a window 6 wide and 9 high. In 30 rows it can start at 20 at the
    // lowest, exactly at the peak. The second height is no hit, and the guess must name its mode
    // too.
    feature.formula = [=](int32_t x, int32_t y, float scale, int32_t mode) {
      return mode == 5 ? peakAt(36, 20, height)(x, y, scale, mode) : -9;
    };
    ASSERT_EQ(
        krf_scanMirrored(integral, feature, param, modes, windows, scores, found, 0.25f, true), 1);
    EXPECT_EQ(windows[0], kts_Float3DVec(36, 20, 1));
    EXPECT_EQ(found[0], 5);
  }
}

TEST(RectSuppression, KeepsTheStrongerOfOverlappingWindows) {
  struct Window {
    float x, scale, score;
  };
  // Windows are 8 x 8 at scale 1. At a distance of 6 they share 2 of 8 columns, exactly 0.25, and
  // both stay. A small window inside a large one counts as covered, however little of the large
  // one it takes up. In the fourth case the window at 5 loses to the one at 10 but still removes
  // the one at 0. A removed window's place is filled by the last one, so the order changes.
  const struct {
    const char* name;
    std::vector<Window> windows;
    std::vector<int32_t> kept;
  } cases[] = {
      {"ties go against the first", {{0, 1, 1}, {1, 1, 1}}, {1}},
      {"exactly the threshold", {{0, 1, 2}, {6, 1, 1}}, {0, 1}},
      {"inside a larger one", {{0, 9, 1}, {20, 1, 2}}, {1}},
      {"a loser still removes", {{5, 1, 2}, {0, 1, 1}, {10, 1, 3}}, {2}},
      {"the last fills the gap", {{0, 1, 3}, {1, 1, 1}, {20, 1, 1}, {40, 1, 1}}, {0, 3, 2}},
  };
  for (const auto& [name, given, kept] : cases) {
    kts_Float3DVecArr windows;
    kbs_FloatArr scores;
    kbs_IntArr labels;
    for (const Window& window : given) {
      windows.append({window.x, 0, window.scale});
      scores.append(window.score);
      // The label is the window's index in the given list, which shows afterwards where each kept
      // window came from.
      labels.append(labels.size());
    }
    krf_suppressOverlapsLabelled(0.25f, 8, 8, windows, scores, labels);
    ASSERT_EQ(std::vector(labels.begin(), labels.end()), kept) << name;
    for (int32_t i = 0; i < windows.size(); ++i)
      EXPECT_EQ(windows[i].x, given[size_t(labels[i])].x);
  }
}

TEST(LocalSearch, ClimbsFromTheGridToThePeakWithinItsBounds) {
  const kim_IntImage integral(120, 60);
  // The search works on the corner, which starts 4.5 left of and 3 above the centre. From (25.5,
  // 27) a range of 8 ends at 33 and 19. In an image of 120 columns the last corner is 110. In the
  // last case the wide step leaves one grid column, 0, and 25 moves of one pixel lead to 25.
  const struct {
    const char* name;
    kts_Float2DVec centre, range, step, peak, corner;
  } cases[] = {
      {"between grid points", {30, 30}, {8, 8}, {4, 4}, {24, 29}, {24, 29}},
      {"beyond the range", {30, 30}, {8, 8}, {4, 4}, {90, 0}, {33, 19}},
      {"beyond the image", {115, 2}, {8, 8}, {1, 1}, {200, -9}, {110, 0}},
      {"25 rounds at most", {54, 30}, {50, 1}, {200, 1}, {90, 27}, {25, 27}},
  };
  FormulaFeature feature;
  for (const auto& [name, centre, range, step, peak, corner] : cases) {
    feature.formula = peakAt(int32_t(peak.x), int32_t(peak.y), 1);
    float score = 0;
    EXPECT_EQ(krf_localSearch(integral, feature, {centre.x, centre.y, 1}, range, step, &score),
              kts_Float3DVec(corner.x + 4.5f, corner.y + 3, 1))
        << name;
    EXPECT_EQ(score, feature.formula(int32_t(corner.x), int32_t(corner.y), 1, 0)) << name;
  }
}

TEST(LocalSearch, RatesNoWindowThatDoesNotFit) {
  const kim_IntImage integral(40, 40);
  const FormulaFeature feature;
  float score = 0;
  const auto search = [&](const kts_Float3DVec& centre) {
    return krf_localSearch(integral, feature, centre, {4, 4}, {2, 2}, &score);
  };
  // A window of 90000 x 60000 is put at corner (0, 0), so its centre is half its size. At 1e20 the
  // centre comes back as it was given.
  EXPECT_EQ(search({20, 20, 10000}), kts_Float3DVec(45000, 30000, 10000));
  EXPECT_EQ(search({20, 20, 1e20f}), kts_Float3DVec(20, 20, 1e20f));
  EXPECT_EQ(search({NAN, 20, 1}).y, 20);
  EXPECT_EQ(score, -1);
  // The default formula gives -1 as well, so it is this count that proves that no window was
  // rated.
  EXPECT_TRUE(feature.windowsOfScale.empty());
}

}  // namespace
