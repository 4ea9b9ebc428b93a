/*
 * Checks the geometry between windows, landmark graphs and head poses. Most tests build a graph,
 * move it by a known rotation, scale and shift, and expect the fit to give these back. Others feed
 * graphs that cannot fix a full pose, such as lines, pairs or a single point, where the fit must
 * still return something defined. The last test covers averaging two graphs by node id.
 */
#include "detector/pose_geometry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "detector/detector.h"
#include "detector/pose_estimator.h"
#include "detector/ref_distance.h"
#include "detector/rotation.h"
#include "detector/std_graph_merger.h"
#include "support/expect_fatal.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

TEST(PoseGeometry, MeasuresWindowsAndNodes) {
  // Half of the odd width is rounded down: 10 + 2 * 12 = 34, where 12.5 would give 35. The corner
  // is found with the same rounding, so the two calls undo each other.
  EXPECT_EQ(qde_windowCentre({10, 20, 2}, 25, 24), kts_Float3DVec(34, 44, 2));
  EXPECT_EQ(qde_windowCorner({34, 44, 2}, 25, 24), kts_Float3DVec(10, 20, 2));

  const kgp_SpatialGraph graph = makeGraph({{0, 0, 0, 5}, {1, 3, 4, -7}});
  // Distances between nodes ignore depth, hence 5. The reference distance includes it: the root of
  // 9 + 16 + 144 is 13.
  EXPECT_EQ(qde_nodeDistance(graph, 0, 1), 5);
  EXPECT_EQ(qde_RefDistance().compute(graph), 13);
  // A node has no distance to itself, and node 2 below is not in the graph; both give -1.
  EXPECT_EQ(qde_nodeDistance(graph, 1, 1), -1);
  EXPECT_EQ(qde_RefDistance(0, 2, 1).compute(graph), -1);
}

TEST(PoseGeometry, PlacesTheReferenceOnAWindow) {
  kgp_SpatialGraph graph;
  // The window's centre is (120, 70). Node 0 lies 8 left of the patch centre, which scale 2 makes
  // 16, and the quarter turn takes left to up: (120, 54).
  qde_placeRefGraph(makeGraph({{0, 2, 10}, {1, 18, 10}}), 20, 20,
                    qde_DetInfo({100, 50, 2}, 1, 0, 0, 90, 0, 1), graph);
  expectNodes(graph, {{0, 120, 54}, {1, 120, 86}});
  EXPECT_NEAR(qde_anglesFromRotation(graph.principalMat, qde_TILT_FIRST).z, 90, 1e-3);
}

TEST(PoseGeometry, FindsThePoseOfAProjectedFace) {
  const kgp_SpatialGraph head =
      makeGraph({{0, -3, -2}, {1, 3, -2}, {9, 0, 1, -3}, {45, 0, 4, -1}, {-1, 50, 50, 50}});
  // Three angles in degrees, followed by the scale.
  kts_FloatVec params = qde_toFloatVec({10, -25, 40});
  params.append(2.5f);
  kgp_SpatialGraph seen = head;
  seen.transform({{70, 30, 0}, qde_scaledRotationFromParams(params, 0)}, head, kgp_ALL_NODES);
  // Would pull the fit away from the other four if it were counted.
  seen.node(4).position = {};  // a node without id takes no part

  const kts_Float3DAlt fit = qde_rotationBetweenGraphs(head, seen);
  const kts_FloatVec found = qde_paramsFromScaledRotation(fit.mat, 0);
  for (int32_t i = 0; i < 4; ++i) EXPECT_NEAR(found[i], params[i], 1e-2);
  EXPECT_NEAR(fit.vec.x, 70, 1e-3);

  qde_LinearPoseEstimator estimator;
  kts_Float3DMat rotation;
  EXPECT_FATAL(estimator.estimate(seen, rotation));
  estimator.refGraph.setClone(head);
  // The cast picks the overload that takes a general image.
  estimator.estimate(static_cast<const kim_Image&>(kim_ByteImage()), seen, rotation);
  // The estimator returns a pure rotation. With the scale of 2.5 left in, the determinant would be
  // about 15.6.
  EXPECT_NEAR(rotation.det(), 1, 1e-4);
  EXPECT_NEAR(qde_anglesFromRotation(rotation, 0).y, -25, 1e-2);
}

TEST(PoseGeometry, FitsGraphsWithoutDepthOrCommonNodes) {
  const kgp_SpatialGraph flat = makeGraph({{0, 0, 0}, {1, 8, 0}, {2, 4, 6}});
  // All depths are 0, so the points say nothing about the third axis. The fit must fill it in, or
  // the determinant would be 0.
  EXPECT_NEAR(qde_rotationBetweenGraphs(flat, flat).mat.det(), 1, 1e-5);
  // No id in common leaves the matrix at its default.
  EXPECT_EQ(qde_rotationBetweenGraphs(flat, makeGraph({{7, 1, 1}})).mat, kts_Float3DMat());
}

TEST(PoseGeometry, FitsRollAndScaleToPointsWithoutVolume) {
  const std::pair<const char*, std::vector<PlacedNode>> cases[] = {
      {"three with depth", {{0, -15, -14.5f, -3}, {1, 15, -14.5f, -3}, {45, 0, 18.2f, -8.7f}}},
      {"eyes", {{0, -15, -14.5f, -3}, {1, 15, -14.5f, -3}}},
      {"eye and mouth", {{0, -15.1f, -14.5f, -3}, {45, 0.3f, 18.2f, -8.7f}}},
      {"level line whose mean is rounded", {{0, -15, 0.7f}, {1, 15, 0.7f}, {6, 1, 0.7f}}},
      {"slanted line", {{0, 0.1f, 0.3f}, {1, 0.7f, 2.1f}, {2, 1.1f, 3.3f}}},
      {"profile", {{6, 0.1f, -9, -6}, {9, 0.1f, 2, -12}, {45, 0.1f, 12, -5}, {210, 0.1f, 21, -4}}}};
  for (const auto& [name, nodes] : cases) {
    for (const float roll : {0.0f, 20.0f, -130.0f}) {
      SCOPED_TRACE(std::string(name) + ", roll " + std::to_string(roll));
      // Only roll and scale are set. The loop below also requires tilt and pan to come back as 0,
      // so the fit may not invent a tilt for points that don't determine one.
      kts_FloatVec params = qde_toFloatVec({0, 0, roll});
      params.append(2);
      const kgp_SpatialGraph head = makeGraph(nodes);
      kgp_SpatialGraph seen = head;
      seen.transform({{70, 30, 0}, qde_scaledRotationFromParams(params, 0)}, head, kgp_ALL_NODES);

      const kts_Float3DAlt fit = qde_rotationBetweenGraphs(head, seen);
      const kts_FloatVec found = qde_paramsFromScaledRotation(fit.mat, 0);
      for (int32_t i = 0; i < 4; ++i) EXPECT_NEAR(found[i], params[i], 1e-2);
      EXPECT_NEAR(fit.vec.x, 70, 1e-3);
      EXPECT_NEAR(fit.vec.y, 30, 1e-3);
    }
  }
}

// The mean of three equal floats can differ from them, which must not pass for an extent.
TEST(PoseGeometry, FitsNothingToOnePoint) {
  const kgp_SpatialGraph spread = makeGraph({{0, 0.1f, 0.2f}, {1, 8.3f, 0.7f}, {2, 4.9f, 6.1f}});
  for (const float x : {0.0f, 0.7f, 100.1f, 201.7f}) {
    // The nodes differ in depth only, so seen from the front they are one point and the scale must
    // be 0, whichever graph is the reference.
    const kgp_SpatialGraph point = makeGraph({{0, x, x, 1}, {1, x, x, 2}, {2, x, x, 4}});
    for (const kts_Float3DAlt& fit :
         {qde_rotationBetweenGraphs(spread, point), qde_rotationBetweenGraphs(point, spread)})
      EXPECT_EQ(std::hypot(fit.mat.m00, fit.mat.m01, fit.mat.m02), 0) << x;
  }
  // With a single shared node the shift alone carries its position.
  EXPECT_EQ(qde_rotationBetweenGraphs(spread, makeGraph({{1, 5, 6}})).vec, kts_Float3DVec(5, 6, 0));
}

TEST(StdGraphMerger, AveragesMatchedNodes) {
  kgp_SpatialGraph first = makeGraph({{1, 0, 0}, {2, 10, 0}});
  kgp_SpatialGraph second = makeGraph({{3, 5, 5}, {1, 2, 2}});
  second.principalMat = kts_Float3DMat::diagonal(5);
  qde_StdGraphMerger merger;
  // Nodes are matched by id, not by place. Node 3 exists only in the second graph and is left out
  // by default.
  expectNodes(merger.merge(first, second), {{1, 1, 1}, {2, 10, 0}});

  readFrom("qde_StdGraphMerger 1.00 use unmatched 2 = true mat balance = 0.25", merger);
  // The result may be one of the inputs.
  merger.merge(first, second, first);
  expectNodes(first, {{1, 1, 1}, {2, 10, 0}, {3, 5, 5}});
  // The balance is the share of the second matrix: 0.75 * 1 + 0.25 * 5 = 2.
  EXPECT_EQ(first.principalMat, kts_Float3DMat::diagonal(2));
}

}  // namespace
