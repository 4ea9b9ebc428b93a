// What two landmark graphs have to do with each other. Except for the last function, nodes are
// paired that carry the same id, which isn't negative.
#pragma once

#include "geometry/rbf_map2d.h"
#include "graph/spatial_graph.h"
#include "tensor/float3d_arrs.h"

int32_t kgp_commonNodeCount(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB);

// The maps that carry graph A's nodes onto graph B's.
kts_Float2DAlt kgp_alt2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                         kts_AltType type);
kts_Float3DAlt kgp_alt3D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                         kts_AltType type);
void kgp_initRbfMap2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                      kge_RBFMap2D& map, kts_AltType altType, kge_RBFType rbfType);
kge_RBFMap2D kgp_rbfMap2D(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB,
                          kts_AltType altType, kge_RBFType rbfType);

// Bends the graph so that its nodes come to lie on those of the target; the nodes that the target
// lacks follow their neighbours. z becomes 0, and the principal matrix stays as it is.
void kgp_warpOnto(kgp_SpatialGraph& graph, const kgp_SpatialGraph& target);

// 1 for the same positions, 0 without at least two common nodes at different places. A shift
// counts.
float kgp_similarity(const kgp_SpatialGraph& graphA, const kgp_SpatialGraph& graphB);

// The matrix that maps the points a, taken from their mean, best onto b. For points b in a plane
// the third row can be completed to that of a scaled rotation.
kts_Float3DMat kgp_fitLinearMap3D(const kts_Float3DVecArr& a, const kts_Float3DVecArr& b,
                                  bool completeThirdRow);
