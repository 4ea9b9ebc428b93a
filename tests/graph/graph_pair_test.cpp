/*
 * Checks what is computed from two graphs together: fits, warps and a similarity from the nodes
 * they share, and a graph bent so that selected nodes land on those of another. The fits and the
 * similarity pair nodes by id, so the graphs may differ in size and order. Expected results come
 * from a known map applied beforehand or from small cases worked out by hand. The last tests check
 * the linear map between point lists and how the interfaces compare, copy and refuse objects of
 * other kinds.
 */
#include "graph/graph_pair.h"

#include "graph/graph_merger.h"
#include "graph/graph_metric.h"
#include "graph/master_graph.h"
#include "graph/spatial_map.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

kgp_SpatialGraph face() {
  kgp_SpatialGraph g;
  g.readFromString(kgp_masterGraphText);
  return g;
}

kgp_SpatialGraph graph(std::initializer_list<std::pair<int32_t, kts_Float3DVec>> nodes) {
  kgp_SpatialGraph g;
  for (const auto& [id, position] : nodes) {
    kgp_SpatialNode* node = g.appendNode();
    node->id = id;
    node->position = position;
  }
  return g;
}

TEST(GraphPair, FitsNodesWithCommonIds) {
  const kgp_SpatialGraph model = face();
  const kts_Float3DAlt map({100, 120, 0}, kts_Float3DMat().initRotationZ(0.4f) *= 20);
  kgp_SpatialGraph found;
  found.transform(map, model, kgp_ALL_NODES);
  // Indices 60 down to 20, 41 nodes, so the found graph covers only a part of the model.
  kbs_IntArr part;
  for (int32_t i = 60; i >= 20; --i) part.append(i);
  found.subGraph(found, part, kgp_NODE_INDEX, nullptr);
  // The new first node shifts all others by one, so index and id no longer run in step with the
  // model. The other graph gets a node of id -1 too: comparing ids alone would pair these two and
  // spoil the fit.
  found.insertNode(0)->id = -1;  // never paired
  kgp_SpatialGraph other = model;
  other.appendNode()->id = -1;

  // A turn about z mixes only x and y, so the fit in the plane must find the upper left part of
  // the spatial matrix, although the nodes differ in depth.
  const kts_Float2DAlt flat = kgp_alt2D(other, found, kts_RIGID_MIRROR);
  EXPECT_NEAR(flat.mat.xx, map.mat.m00, 1e-3);
  EXPECT_NEAR(flat.mat.yx, map.mat.m10, 1e-3);
  EXPECT_NEAR(flat.vec.x, 100, 1e-2);
  const kts_Float3DAlt spatial = kgp_alt3D(other, found, kts_RIGID);
  EXPECT_NEAR(spatial.mat.m01, map.mat.m01, 1e-2);
  EXPECT_NEAR(spatial.mat.m22, 20, 1e-2);

  // One node is pulled away, so no similarity fits all pairs any more. The warp must still meet
  // every one of them.
  found.node(5).position.x += 4;
  const kge_RBFMap2D warp = kgp_rbfMap2D(other, found, kts_RIGID_MIRROR, kge_RBF_LINEAR);
  EXPECT_EQ(warp.srcCluster().size(), 41);
  // Starts behind the inserted node, whose id has no partner in the model.
  for (int32_t i = 1; i < found.nodeCount(); ++i) {
    const kts_Float3DVec& source = model.node(model.indexOfId(found.node(i).id)).position;
    EXPECT_LT((warp.mapVec(kts_Float2DVec(source)) - kts_Float2DVec(found.node(i).position)).norm(),
              0.01);
  }
}

TEST(GraphPair, SimilarityIsLostWithDistance) {
  // The two paired nodes lie 5 from their centre (3, 4). The node of id -1 far away would change
  // that figure if it took part.
  const kgp_SpatialGraph a = graph({{3, {0, 0, 0}}, {7, {6, 8, 0}}, {-1, {90, 0, 0}}});
  kgp_SpatialGraph b = a;
  EXPECT_EQ(kgp_similarity(a, b), 1);
  b.translateAll({10, 0, 0});
  // Spread over spread plus distance: 5 / (5 + 10).
  EXPECT_FLOAT_EQ(kgp_similarity(a, b), 5.0f / 15);
  const kgp_StdGraphMetric metric;
  EXPECT_EQ(metric.similarity(a, b), kgp_similarity(a, b));
  // One common node has no spread to measure the distance by, and neither have nodes that
  // coincide. Both cases give 0.
  EXPECT_EQ(kgp_similarity(a, graph({{3, {0, 0, 0}}, {-1, {90, 0, 0}}})), 0);
  EXPECT_EQ(kgp_similarity(a, graph({{3, {1, 1, 0}}, {7, {1, 1, 0}}})), 0);
  EXPECT_FATAL(metric.similarity(a, kbs_IntArr()));
}

TEST(GraphWarp, CarriesSelectedNodesOntoTheOtherGraph) {
  const kgp_SpatialGraph a =
      graph({{0, {0, 0, 1}}, {1, {10, 0, 1}}, {2, {0, 10, 1}}, {3, {10, 10, 1}}});
  // The fourth corner is not where the first three would carry it, (30, 22), so with four nodes
  // selected an affine map is not enough.
  const kgp_SpatialGraph b =
      graph({{0, {5, 5, 0}}, {1, {30, 5, 0}}, {2, {5, 22, 0}}, {3, {29, 31, 0}}});
  for (const size_t selected : {0u, 1u, 2u, 3u, 4u}) {
    kgp_SpatialGraph model = a;
    // Bit 0 is what the mask 1 in the call below looks for. The other nodes lack it and are only
    // carried along.
    for (size_t i = 0; i < selected; ++i) model.node(int32_t(i)).groupBitField = 0x80000001u;
    kgp_SpatialGraph warped = a;
    warped.warp(warped, model, b, 1);
    for (int32_t i = 0; i < int32_t(selected); ++i)
      EXPECT_LT(
          (kts_Float2DVec(warped.node(i).position) - kts_Float2DVec(b.node(i).position)).norm(),
          1e-3)
          << selected << " " << i;
    // None or one selected node leaves the depth at 1. From two on, the depth comes out as 0.
    EXPECT_EQ(warped.node(3).position.z, selected < 2 ? 1 : 0);
    if (selected == 0) {
      EXPECT_TRUE(warped == a);
    }
  }
  EXPECT_FATAL(kgp_SpatialGraph(a).warp(a, a, graph({{0, {0, 0, 0}}}), kgp_ALL_NODES));
}

TEST(GraphWarp, CarriesTheOtherNodesAlong) {
  // The second map can be read off the pairs: x becomes 1 + 2x + 0.5y and y becomes y + 2, so (20,
  // 30) goes to (56, 32).
  const struct {
    std::vector<kts_Float2DVec> from, to;
    kts_Float2DVec node, moved;
  } cases[] = {
      {{{0, 0}, {10, 0}}, {{0, 0}, {0, 20}}, {0, 10}, {-20, 0}},  // turned and twice as large
      {{{0, 0}, {10, 0}, {20, 10}, {30, 10}},                     // sheared
       {{1, 2}, {21, 2}, {46, 12}, {66, 12}},
       {20, 30},
       {56, 32}},
      // On a line, shifted by 0, 3 and 0: a third of 3, and what is left by 1 / distance.
      {{{0, 0}, {10, 0}, {20, 0}}, {{0, 0}, {13, 0}, {20, 0}}, {15, 0}, {16 + 2 / 7.0f, 0}},
  };
  // In the last case the mean shift of 1 takes x = 15 to 16 and leaves -1, 2 and -1 at distances
  // 15, 5 and 5. Their weighted mean is (-1/15 + 2/5 - 1/5) / (1/15 + 1/5 + 1/5) = 2/7.
  for (const auto& c : cases) {
    kgp_SpatialGraph a, b;
    for (const kts_Float2DVec& p : c.from) a.appendNode()->position = kts_Float3DVec(p);
    for (const kts_Float2DVec& p : c.to) b.appendNode()->position = kts_Float3DVec(p);
    kgp_SpatialGraph node = graph({{0, kts_Float3DVec(c.node)}});
    node.warp(node, a, b, kgp_ALL_NODES);
    EXPECT_LT((kts_Float2DVec(node.node(0).position) - c.moved).norm(), 1e-4) << c.moved.x;
  }
}

TEST(LinearMap3D, FollowsThePointsAndCompletesARotation) {
  kts_Float3DVecArr a;
  const kgp_SpatialGraph model = face();
  for (int32_t i = 0; i < model.nodeCount(); ++i) a.append(model.node(i).position);
  for (const kts_Float3DVec& turn : {kts_Float3DVec(0.3f, -0.5f, 0.2f), {0.1f, 2.5f, 0}}) {
    const kts_Float3DMat pose = kts_Float3DMat().initRotation(turn) *= 30;
    kts_Float3DVecArr b = a;
    // The fit returns a matrix without a translation, so this shift must not affect it.
    for (kts_Float3DVec& p : b) p = pose.map(p) + kts_Float3DVec(50, 60, 70);
    const auto expectPose = [&](const kts_Float3DMat& found) {
      // The images of the three unit vectors are the columns of the matrix. Comparing them
      // compares the whole map.
      for (const kts_Float3DVec& p : {kts_Float3DVec(1, 0, 0), {0, 1, 0}, {0, 0, 1}})
        EXPECT_LT((found.map(p) - pose.map(p)).norm(), 0.02);
    };
    expectPose(kgp_fitLinearMap3D(a, b, false));
    // Without depth the points determine only the first two rows. In a scaled rotation the third
    // row is perpendicular to both and of the same length, which is enough to complete it.
    for (kts_Float3DVec& p : b) p.z = 0;  // as a picture shows them
    expectPose(kgp_fitLinearMap3D(a, b, true));
  }

  kts_Float3DVecArr single;
  single.append({1, 2, 3});
  // One point gives no direction at all, and the result is a default matrix.
  EXPECT_TRUE(kgp_fitLinearMap3D(single, single, true) == kts_Float3DMat());
  EXPECT_FATAL(kgp_fitLinearMap3D(a, single, true));
  EXPECT_FATAL(kgp_fitLinearMap3D(kts_Float3DVecArr(), a, true));
}

TEST(GraphInterfaces, CompareAndCopyByKind) {
  // Overriding one merge hides the other overloads of the base. The using declaration brings back
  // the one that returns its result, which is called below and must end up in this override.
  struct Merger : kgp_GraphMerger {
    using kgp_GraphMerger::merge;
    void merge(const kgp_SpatialGraph& a, const kgp_SpatialGraph&,
               kgp_SpatialGraph& out) const override {
      out = a;
    }
  } merger;
  EXPECT_TRUE(merger.merge(face(), {}) == face());
  const kgp_SpatialMap map;
  kgp_SpatialGraph out;
  EXPECT_FATAL(map.map(face(), out));
  EXPECT_FATAL(merger.copy(map));
  // The cast selects the comparison of general objects. Another kind is merely unequal there,
  // while copying from it is fatal.
  EXPECT_FALSE(merger == static_cast<const kbs_Object&>(map));
  kgp_StdGraphMetric metric;
  expectForm("kgp_StdGraphMetric 1.00\n", metric);
  EXPECT_TRUE(*metric.clone() == metric);
  EXPECT_FATAL(readFrom("kgp_StdGraphMetric 1.01\n", metric));
}

}  // namespace
