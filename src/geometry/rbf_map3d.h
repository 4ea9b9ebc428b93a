// The radial-basis warp of space.
#pragma once

#include "geometry/cluster3d.h"
#include "geometry/rbf_map.h"

// Passes itself as the first template argument, so that the base can cast to it when comparing.
class kge_RBFMap3D
    : public kge_RBFMap<kge_RBFMap3D, kts_VectorMap3D, kge_Cluster3D, kts_Float3DAlt> {
 public:
  void fields(kbs_FieldIo& io) { kge_RBFMap::fields(io); }
};
