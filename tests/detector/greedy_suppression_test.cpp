// Long lists go through the window index. They must end exactly as the plain loops leave them.
#include "detector/greedy_suppression.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "detector/det_info.h"

namespace {

// Serves as both the width and the height of the windows, so a window of scale 1 covers 10 by 10.
constexpr int32_t side = 10;

using Random = std::mt19937;
// Gives a whole number from 0 to faces - 1. It takes the remainder of the raw output because the
// standard fixes the numbers of mt19937 but not those of its distributions, so a seed gives the
// same lists with each standard library.
float dice(Random& random, uint32_t faces) { return float(random() % faces); }

float oddNumber(Random& random) {
  constexpr float odd[] = {NAN, INFINITY, -INFINITY, FLT_MAX, -FLT_MAX, 1e19f, -0.0f, 1e-30f, -2};
  return odd[random() % std::size(odd)];
}

// Each kind changes the windows of a list in which corners, sizes and activities often tie.
const struct Kind {
  const char* name;
  // Changes one window in this many on average; 1 changes them all.
  uint32_t oneIn;
  // May draw from the same generator as the list, so a change also shifts the numbers drawn for
  // later windows. Near 1e8 neighbouring floats are 8 apart, so adding 1e8 rounds the 80 columns
  // to a few multiples of 8 and makes many more ties.
  void (*change)(qde_DetInfo&, Random&);
} kinds[] = {
    {"many ties", 1, [](qde_DetInfo&, Random&) {}},
    {"odd activities", 2, [](qde_DetInfo& w, Random& r) { w.act = oddNumber(r); }},
    {"odd columns", 40, [](qde_DetInfo& w, Random& r) { w.uls.x = oddNumber(r); }},
    {"odd rows", 40, [](qde_DetInfo& w, Random& r) { w.uls.y = oddNumber(r); }},
    {"odd scales", 40, [](qde_DetInfo& w, Random& r) { w.uls.z = oddNumber(r); }},
    {"empty windows", 3, [](qde_DetInfo& w, Random&) { w.uls.z = 0; }},
    {"all sizes", 4, [](qde_DetInfo& w, Random& r) { w.uls.z = std::exp2(dice(r, 12) - 8); }},
    {"far out, where floats are coarse", 2, [](qde_DetInfo& w, Random&) { w.uls.x += 1e8f; }},
};

// A window's gdx is its first place in the list.
qde_DetInfoArr randomList(const Kind& kind, Random& random) {
  qde_DetInfoArr list;
  // Never shorter than qde_LONG_WINDOW_LIST; up to 39 more windows vary the length.
  list.setSize(qde_LONG_WINDOW_LIST + int32_t(random() % 40));
  for (int32_t i = 0; i < list.size(); ++i) {
    qde_DetInfo& window = list[i];
    window.uls.x = dice(random, 80);
    window.uls.y = dice(random, 40);
    // The dice give a float, so the halves survive: the scales are 1, 1.5 and 2.
    window.uls.z = 1 + dice(random, 3) / 2;
    // Activities run from -1 to 2, so zero and negative ones occur too.
    window.act = dice(random, 4) - 1;
    window.pan = dice(random, 2);
    window.gdx = i;
    if (random() % kind.oneIn == 0) kind.change(window, random);
  }
  return list;
}

// Comparing these places checks both which windows are left and their order, even among windows
// that are otherwise equal.
std::vector<int32_t> firstPlaces(const qde_DetInfoArr& list) {
  std::vector<int32_t> places;
  for (const qde_DetInfo& window : list) places.push_back(window.gdx);
  return places;
}

std::vector<int32_t> values(const kbs_IntArr& array) { return {array.begin(), array.end()}; }

// Compares three entry points with the plain loops: grouping, suppression among equal poses, and
// suppression on separate arrays. The lambdas hold a reference to plain, so assigning the list to
// it again resets the input for all of them.
void expectPlainResults(const qde_DetInfoArr& list, const qde_OverlapTest& overlap) {
  const auto [threshold, width, height] = overlap;
  qde_DetInfoArr plain = list;
  const auto activity = [&](int32_t i) { return plain[i].act; };
  const auto swap = [&](int32_t i, int32_t j) { std::swap(plain[i], plain[j]); };
  const auto overlaps = [&](int32_t i, int32_t j) { return overlap(plain[i].uls, plain[j].uls); };

  kbs_IntArr order, sizes, plainSizes;
  // The list is const here and reports an order of indexes, whereas the plain loop moves the
  // windows themselves. Since gdx is the index before any move, the two can be compared directly.
  list.groupOverlaps(threshold, width, height, order, sizes);
  qde_groupPlainly(plain.size(), activity, swap, overlaps, plainSizes);
  EXPECT_EQ(values(order), firstPlaces(plain));
  EXPECT_EQ(values(sizes), values(plainSizes));
  if (threshold >= 1) return;  // This switches suppression off.

  // Grouping has reordered plain, so it must start from the list again.
  qde_DetInfoArr thinned = plain = list;
  thinned.suppressOverlapsSamePose(threshold, width, height);
  // The plain loop returns how many windows survive and leaves them in front, so cutting the tail
  // gives the expected list.
  plain.resize(qde_suppressPlainly(plain.size(), activity, swap, [&](int32_t i, int32_t j) {
    return plain[i].pan == plain[j].pan && overlaps(i, j);
  }));
  EXPECT_EQ(firstPlaces(thinned), firstPlaces(plain));

  kts_Float3DVecArr corners;
  kbs_FloatArr acts, places;
  for (const qde_DetInfo& window : list) {
    corners.append(window.uls);
    acts.append(window.act);
    // The third array only travels along with its windows. A float holds such small indexes
    // exactly.
    places.append(float(window.gdx));
  }
  qde_suppressOverlappingWindows(threshold, width, height, corners, acts, places);
  plain = list;
  plain.resize(qde_suppressPlainly(plain.size(), activity, swap, overlaps));
  EXPECT_EQ(std::vector<int32_t>(places.begin(), places.end()), firstPlaces(plain));
}

TEST(GreedySuppression, LongListsEndAsThePlainLoopsLeaveThem) {
  Random random(1);
  for (const Kind& kind : kinds) {
    for (const float threshold : {0.0f, 0.4f, -0.1f}) {
      SCOPED_TRACE(testing::Message() << kind.name << ", threshold " << threshold);
      expectPlainResults(randomList(kind, random), {threshold, side, side});
    }
  }
  // With threshold 1 only the grouping is compared. NAN and -INFINITY are not >= 1, so they go
  // through suppression as well.
  const qde_OverlapTest oddTests[] = {
      {1, side, side}, {NAN, side, side}, {-INFINITY, side, side}, {0.4f, -side, side}};
  for (const qde_OverlapTest& overlap : oddTests) {
    SCOPED_TRACE(testing::Message() << overlap.threshold << ", width " << overlap.width);
    expectPlainResults(randomList(kinds[0], random), overlap);
  }
}

// Counts the questions to the caller instead of the time. The plain loops ask millions.
TEST(GreedySuppression, ACrowdCostsAFewStepsForEachWindow) {
  constexpr int32_t columns = 40, hitsPerFace = 4, faces = columns * columns;
  const qde_OverlapTest overlap = {0.4f, side, side};
  std::vector<kts_Float3DVec> windows;
  // Hits of one face lie 0 to 3 to the right and share at least 7 of 10 columns. The last hit
  // reaches only 3 columns into the next face, so each face should stay a group of its own.
  for (int32_t hit = 0; hit < hitsPerFace; ++hit)
    for (int32_t face = 0; face < faces; ++face)
      windows.emplace_back(float(face % columns * side + hit), float(face / columns * side), 1.0f);
  const int32_t count = int32_t(windows.size());

  int32_t steps = 0;
  const auto activity = [&](int32_t i) {
    ++steps;
    // The offset within the face, negated: the first hit has 0 and the last -3, so the first hits
    // of all 1600 faces tie for the strongest.
    return -std::fmod(windows[i].x, float(side));
  };
  const auto reach = [&](int32_t i) { return overlap.reach(windows[i]); };
  const auto swap = [&](int32_t i, int32_t j) { std::swap(windows[i], windows[j]); };
  const auto absorbs = [&](int32_t i, int32_t j) {
    ++steps;
    return overlap(windows[i], windows[j]);
  };
  kbs_IntArr sizes;
  qde_groupGreedily(count, activity, reach, swap, absorbs, sizes);
  EXPECT_EQ(sizes.size(), faces);
  // Works on the windows as the grouping left them, and adds to the same count of steps.
  EXPECT_EQ(qde_suppressGreedily(count, activity, reach, swap, absorbs), faces);
  // The limit is 128000 for both calls together, while 6400 windows form over 20 million pairs.
  EXPECT_LT(steps, 20 * count);
}

}  // namespace
