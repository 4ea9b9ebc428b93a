// The radial-basis warp of the plane: landmarks onto landmarks, and the picture between them.
#pragma once

#include "geometry/cluster2d.h"
#include "geometry/rbf_map.h"

class kge_RBFMap2D
    : public kge_RBFMap<kge_RBFMap2D, kts_VectorMap2D, kge_Cluster2D, kts_Float2DAlt> {
 public:
  void fields(kbs_FieldIo& io) { kge_RBFMap::fields(io); }

  using kge_RBFMap::map;
  void mapCluster(const kge_Cluster2D& in, kge_Cluster2D& out) const;
  void mapRow(int32_t y, int32_t width, kts_Float2DVec* out) const override;
};
