// A linear shape model as an object of its own. It completes a landmark graph and pulls it back to
// a plausible shape; the result has the nodes of the reference graph.
#pragma once

#include "graph/spatial_graph.h"
#include "graph/spatial_map.h"
#include "tensor/float_mat.h"

class qpf_EigenShapeMap : public kbs_ObjectImpl<qpf_EigenShapeMap, kgp_SpatialMap> {
 public:
  kgp_SpatialGraph refGraph;
  kts_FloatVec avg;       // the mean shape: x0, y0, x1, y1, ...
  kts_FloatMat eigenMat;  // one eigenvector a row, the most important first
  int32_t subDim = -1;    // how many of them are used; all when it is below 1

  kgp_SpatialMap& assign(const kgp_SpatialMap& other) override;

  using kgp_SpatialMap::map;
  void map(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const override;

  void fields(kbs_FieldIo& io);
};
