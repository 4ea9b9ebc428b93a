// The landmarks that the finders hand out for a window of a rectangle feature.
#pragma once

#include "graph/spatial_graph.h"
#include "rectfeature/feature/feature.h"

// One node for each reference point, in the patch at scale 1. Fatal when a point has no id.
kgp_SpatialGraph krf_referenceGraph(const krf_Feature& feature);
