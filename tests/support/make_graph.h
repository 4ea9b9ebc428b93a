// Landmark graphs for tests.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "graph/spatial_graph.h"

struct PlacedNode {
  int32_t id;
  // Flat landmarks can leave z out, as in {0, x, y}.
  float x, y, z = 0;
};

// Nodes are appended in the order of the list, and expectNodes compares by that index rather than
// by id.
inline kgp_SpatialGraph makeGraph(const std::vector<PlacedNode>& nodes) {
  kgp_SpatialGraph graph;
  for (const PlacedNode& placed : nodes) {
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = placed.id;
    node.position = {placed.x, placed.y, placed.z};
  }
  return graph;
}

inline void expectNodes(const kgp_SpatialGraph& graph, const std::vector<PlacedNode>& nodes,
                        float tolerance = 1e-4f) {
  // A wrong count returns from here, before the loop could index past the end of the expected
  // nodes. The calling test itself goes on.
  ASSERT_EQ(graph.nodeCount(), int32_t(nodes.size()));
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    const PlacedNode& expected = nodes.begin()[i];
    EXPECT_EQ(graph.node(i).id, expected.id) << "node " << i;
    EXPECT_NEAR(graph.node(i).position.x, expected.x, tolerance) << "node " << i;
    EXPECT_NEAR(graph.node(i).position.y, expected.y, tolerance) << "node " << i;
    EXPECT_NEAR(graph.node(i).position.z, expected.z, tolerance) << "node " << i;
  }
}
