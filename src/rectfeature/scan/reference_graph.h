// The landmarks that the finders hand out for a window of a rectangle feature.
#pragma once

#include "graph/spatial_graph.h"
#include "rectfeature/feature/feature.h"

// One node for each reference point, in the patch at scale 1. Fatal when a point has no id.
kgp_SpatialGraph krf_referenceGraph(const krf_Feature& feature);
// The same for an object that looks to the other side: left and right have changed places.
kgp_SpatialGraph krf_mirroredReferenceGraph(const krf_Feature& feature);
