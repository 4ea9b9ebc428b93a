/*
 * Corrects a landmark graph with a linear shape model that is put together from the fields on each
 * call, so changed fields take effect at once.
 */
#include "patchfeature/landmark/eigen_shape_map.h"

#include "graph/linear_shape_model.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qpf_EigenShapeMap, kgp_SpatialMap);

kgp_SpatialMap& qpf_EigenShapeMap::assign(const kgp_SpatialMap& other) {
  copy(other);
  return *this;
}

void qpf_EigenShapeMap::map(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const {
  const kgp_LinearShapeModel model{refGraph, eigenMat, avg};
  // With subDim below 1 the row count stands in, which means every eigenvector.
  model.correct(in, subDim >= 1 ? subDim : eigenMat.height(), out);
}

void qpf_EigenShapeMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ref graph = ", refGraph);
  io("avg =       ", avg);
  io("eigen mat = ", eigenMat);
  io("sub dim =   ", subDim);
}
