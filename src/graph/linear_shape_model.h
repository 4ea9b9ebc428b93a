// Pulls a landmark graph back to a plausible shape: a mean shape plus a mix of trained
// deformations.
#pragma once

#include "graph/spatial_graph.h"
#include "tensor/float_mat.h"

// A view of the parts of a model. A shape is x0, y0, x1, y1, ... in the node order of the graph.
struct kgp_LinearShapeModel {
  const kgp_SpatialGraph& graph;  // the frame of the model and the nodes of a result
  const kts_FloatMat& basis;      // one deformation a row, the most important first
  const kts_FloatVec& mean;       // an empty one counts as zero when the basis has rows

  // The parts of a "pca map". Fatal unless it is a kbs_ObjectSet that holds all three.
  static kgp_LinearShapeModel of(const kbs_Object& pcaMap);

  // `out` becomes the model's graph in the shape nearest to `in` that the first `dimensions`
  // deformations can make; below 1 that is the mean shape. Nodes that `in` lacks are interpolated.
  // `in` and `out` may be the same graph. Fatal when the sizes of the parts disagree.
  void correct(const kgp_SpatialGraph& in, int32_t dimensions, kgp_SpatialGraph& out) const;
};
