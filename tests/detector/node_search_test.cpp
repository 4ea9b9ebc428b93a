#include "detector/node_search.h"

#include <gtest/gtest.h>

#include "support/make_graph.h"

namespace {

// The corners of the eyes lie nearly on a line. They were found with the opposite bend, and a mask
// hides the nose and the mouth.
TEST(NodeSearch, KeepsTheMouthOfAMaskedFaceBelowTheEyes) {
  const kgp_SpatialGraph face = makeGraph(
      {{0, 20, 31}, {1, 40, 30}, {2, 60, 30}, {3, 80, 31}, {4, 50, 60}, {5, 40, 80}, {6, 60, 80}});
  qde_NodeSearch search;
  ASSERT_TRUE(search.place(face, face, face.cluster2D(kgp_ALL_NODES), {10, 10}));
  search.found = search.expected;
  const float bends[] = {-1, 1, 1, -1};
  for (int32_t i = 0; i < 4; ++i) {
    search.found[i].y += bends[i];
    search.scores[i] = 1;
  }
  search.keepBestHalf();
  const kgp_SpatialGraph& located = search.followFoundNodes();
  EXPECT_NEAR(located.node(0).position.y, 30, 0.01);
  EXPECT_NEAR(located.node(5).position.y, 80, 3);

  // Nor do the four corners agree on a mirrored face.
  search.scores.setSize(4);
  search.markOutliers(0.5f);
  EXPECT_EQ(search.scores.countGreater(0), 0);
}

TEST(NodeSearch, NodesFoundInOnePlaceOnlyShiftTheFace) {
  const kgp_SpatialGraph face = makeGraph({{0, 20, 30}, {1, 40, 30}, {2, 30, 50}});
  qde_NodeSearch search;
  ASSERT_TRUE(search.place(face, face, face.cluster2D(kgp_ALL_NODES), {10, 10}));
  // Both eyes were taken for one that lies between them and 5 pixels lower.
  search.found = search.expected;
  search.found[0] += {10, 5};
  search.found[1] += {-10, 5};
  search.scores[0] = search.scores[1] = 1;
  search.keepBestHalf();
  const kgp_SpatialGraph& located = search.followFoundNodes();
  for (int32_t i = 0; i < 3; ++i) {
    EXPECT_NEAR(located.node(i).position.x, face.node(i).position.x, 0.01);
    EXPECT_NEAR(located.node(i).position.y, face.node(i).position.y + 5, 0.01);
  }
}

}  // namespace
