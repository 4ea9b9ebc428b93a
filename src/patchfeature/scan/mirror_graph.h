#pragma once

#include "graph/spatial_graph.h"

// The landmarks of the mirrored patch. The eyes (0 and 1) swap their ids, and so do 240 and 241.
inline void qpf_mirrorGraph(kgp_SpatialGraph& graph, int32_t patchWidth) {
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kgp_SpatialNode& node = graph.node(i);
    node.position.x = float(patchWidth) - node.position.x;
    if (node.id == 0 || node.id == 1 || node.id == 240 || node.id == 241) node.id ^= 1;
  }
}
