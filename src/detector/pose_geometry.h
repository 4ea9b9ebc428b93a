// The geometry that detectors, landmark detectors and pose estimators share.
#pragma once

#include <optional>

#include "graph/spatial_graph.h"

// Both have x, y and the scale. Half of an odd width or height is rounded down.
kts_Float3DVec qde_windowCentre(const kts_Float3DVec& corner, int32_t width, int32_t height);
kts_Float3DVec qde_windowCorner(const kts_Float3DVec& centre, int32_t width, int32_t height);

// From the node with id2 to that with id1; nothing when one is missing or the ids are the same.
std::optional<kts_Float3DVec> qde_nodeDifference(const kgp_SpatialGraph& graph, int32_t id1,
                                                 int32_t id2);
// Its length in the picture's plane, or -1.
float qde_nodeDistance(const kgp_SpatialGraph& graph, int32_t id1, int32_t id2);

// The scaled rotation and shift after which the points, seen along z, come nearest to their images.
// Both clusters must have the same size. Points in one plane are taken as flat, and points without
// area in x and y give only roll and scale. Fewer than two distinct points give the zero matrix.
kts_Float3DAlt qde_fitScaledRotation(const kge_Cluster3D& points, const kge_Cluster2D& images);
// The same for the nodes that both graphs have.
kts_Float3DAlt qde_rotationBetweenGraphs(const kgp_SpatialGraph& reference,
                                         const kgp_SpatialGraph& graph);
// The same for callers that need a scale: fatal where the nodes give none.
kts_Float3DAlt qde_requirePose(const kgp_SpatialGraph& reference, const kgp_SpatialGraph& graph);
