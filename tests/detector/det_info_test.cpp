/*
 * Checks the lists of detected windows: how overlapping ones are suppressed or grouped, how hits
 * are counted and how a list is read from text, and then how a box is laid around a graph. Short
 * lists of windows in one row keep the overlaps easy to work out: windows d pixels apart share (10
 * - d) / 10 of their area. The suppression of a list is also held against the function that works
 * on separate arrays.
 */
#include "detector/det_info.h"

#include <gtest/gtest.h>

#include <vector>

#include "detector/box_param.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

// Windows of 10 x 10 pixels along one row.
struct Window {
  float x, act, pan = 0, roll = 0;
};

qde_DetInfoArr listOf(const std::vector<Window>& windows) {
  qde_DetInfoArr list;
  // Each window starts with one hit, so a hit count of 2 later means that it took over one other
  // window.
  for (const Window& w : windows)
    list.append(qde_DetInfo({w.x, 0, 1}, w.act, 0, w.pan, w.roll, 0, 1));
  return list;
}

using PlacesAndHits = std::vector<std::pair<float, int32_t>>;
PlacesAndHits placesAndHits(const qde_DetInfoArr& list) {
  PlacesAndHits found;
  for (const qde_DetInfo& info : list) found.emplace_back(info.uls.x, info.hit);
  return found;
}

TEST(DetInfoArr, SuppressesOverlaps) {
  const struct {
    const char* name;
    std::vector<Window> windows;
    float threshold;
    PlacesAndHits expected;
  } cases[] = {
      {"the stronger takes the hit", {{0, 1}, {2, 3}, {30, 2}}, 0.5f, {{2, 2}, {30, 1}}},
      {"exactly half is no overlap", {{0, 1}, {5, 2}}, 0.5f, {{5, 1}, {0, 1}}},
      {"another roll loses its hit", {{0, 2}, {1, 1, 0, 30}}, 0.5f, {{0, 1}}},
      {"the first of equals stays", {{1, 1}, {0, 1}}, 0.5f, {{1, 2}}},
      {"a removed window removes none", {{0, 3}, {4, 2}, {8, 1}}, 0.5f, {{0, 2}, {8, 1}}},
      {"1 switches it off", {{0, 1}, {0, 2}}, 1, {{0, 1}, {0, 1}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    qde_DetInfoArr list = listOf(c.windows);
    EXPECT_EQ(list.suppressOverlaps(c.threshold, 10, 10), int32_t(c.expected.size()));
    EXPECT_EQ(placesAndHits(list), c.expected);

    kts_Float3DVecArr corners;
    kbs_FloatArr acts, places;
    for (const Window& window : c.windows) {
      corners.append({window.x, 0, 1});
      acts.append(window.act);
      // The places go along as a payload, which shows that all the arrays are reordered and
      // shortened together.
      places.append(window.x);
    }
    ASSERT_EQ(qde_suppressOverlappingWindows(c.threshold, 10, 10, corners, acts, places),
              list.size());
    // The sizes must agree before the loop uses one index for all the arrays.
    ASSERT_EQ(places.size(), list.size());
    for (int32_t i = 0; i < list.size(); ++i) {
      EXPECT_EQ(corners[i].x, list[i].uls.x);
      EXPECT_EQ(places[i], list[i].uls.x);
      EXPECT_EQ(acts[i], list[i].act);
    }
  }
}

TEST(DetInfoArr, KeepsOtherPosesWhenAskedAndThinsByHits) {
  qde_DetInfoArr list = listOf({{0, 3, 30}, {1, 2}, {2, 1}});
  list.suppressOverlapsSamePose(0.5f, 10, 10);
  // The window at 0 has another pan, so it neither removes the one at 1 nor takes its hit. The one
  // at 1 takes over the weakest and is then the only one with two hits.
  EXPECT_EQ(placesAndHits(list), (PlacesAndHits{{0, 1}, {1, 2}}));
  EXPECT_EQ(list.keepHits(2), 1);
  EXPECT_EQ(placesAndHits(list), (PlacesAndHits{{1, 2}}));
}

TEST(DetInfoArr, GroupsAroundTheStrongestOnly) {
  kbs_IntArr order, sizes;
  EXPECT_EQ(listOf({{8, 1}, {40, 2}, {4, 0}, {0, 3}}).groupOverlaps(0.5f, 10, 10, order, sizes), 3);
  // The strongest, window 3, takes window 2, which lies 4 pixels off. Window 0 overlaps window 2
  // but not the strongest, so it forms a group of its own, after window 1. The sizes 2, 1, 1 cut
  // the order into these groups.
  EXPECT_EQ(std::vector(order.begin(), order.end()), (std::vector{3, 2, 1, 0}));
  EXPECT_EQ(std::vector(sizes.begin(), sizes.end()), (std::vector{2, 1, 1}));
  EXPECT_EQ(qde_DetInfoArr().groupOverlaps(0.5f, 10, 10, order, sizes), 0);
  // An empty list has to clear the results of the call before.
  EXPECT_EQ(order.size() + sizes.size(), 0);
}

TEST(DetInfoArr, HasItsTextForm) {
  qde_DetInfoArr list;
  expectForm(
      "qde_DetInfoArr 1.00\nsize = 1\nqde_DetInfo 1.00\nuls =  ( 1, 2, 3 )\ntilt = 4\npan =  5\n"
      "roll = 6\nact =  0.5\ngdx =  7\nhit =  8\n\n",
      list);
  EXPECT_EQ(list[0].pan, 5);
}

TEST(BoxParam, SizesTheBoxByTheSpread) {
  qde_BoxParam param;
  param.aspectRatio = 2;
  param.scale = 4;
  param.offset = {0, 0.5f};
  // Both points lie at y = 20, so they spread along x alone, and the box still gets a height.
  EXPECT_EQ(param.boxOfGraph(makeGraph({{0, 5, 20}, {1, 15, 20}})), kts_FloatRect(-10, 25, 30, 35));
  EXPECT_EQ(param.boxOfGraph({}), kts_FloatRect());
}

}  // namespace
