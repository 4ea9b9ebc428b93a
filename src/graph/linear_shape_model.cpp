#include "graph/linear_shape_model.h"

#include <algorithm>

#include "graph/graph_pair.h"
#include "kernel/basic/object_set.h"

namespace {

// The ids of the parts in a "pca map".
constexpr int32_t graphId = 2;
constexpr int32_t basisId = 515;
constexpr int32_t meanId = 516;

void checkSizes(const kgp_LinearShapeModel& model) {
  const int32_t length = 2 * model.graph.nodeCount();
  for (const kts_FloatVec& row : model.basis) krt_require(row.size() == length);
  krt_require(model.mean.size() == length || (model.mean.size() == 0 && model.basis.height() > 0));
}

// Where the nodes of the model's graph lie on a graph that has been aligned with it.
kge_Cluster2D completedPoints(const kgp_SpatialGraph& model, const kgp_SpatialGraph& aligned) {
  kge_RBFMap2D warp;
  kgp_initRbfMap2D(model, aligned, warp, kts_RIGID_MIRROR, kge_RBF_LINEAR);
  kge_Cluster2D points;
  warp.mapCluster(model.cluster2D(kgp_ALL_NODES), points);
  return points;
}

void project(const kgp_LinearShapeModel& model, int32_t dimensions, kge_Cluster2D& points) {
  krt_require(points.size() == model.graph.nodeCount());
  kts_FloatVec shape(2 * points.size());
  for (int32_t i = 0; i < points.size(); ++i) {
    shape[2 * i] = points[i].x;
    shape[2 * i + 1] = points[i].y;
  }
  kts_FloatVec coefficients = model.basis * (shape - model.mean);
  for (int32_t i = std::max(dimensions, 0); i < coefficients.size(); ++i) coefficients[i] = 0;
  shape = model.basis.transposed() * coefficients + model.mean;
  for (int32_t i = 0; i < points.size(); ++i) points[i] = {shape[2 * i], shape[2 * i + 1]};
}

}  // namespace

kgp_LinearShapeModel kgp_LinearShapeModel::of(const kbs_Object& pcaMap) {
  const auto& parts = kbs_as<kbs_ObjectSet>(pcaMap);
  return {parts.elementAs<kgp_SpatialGraph>(graphId), parts.elementAs<kts_FloatMat>(basisId),
          parts.elementAs<kts_FloatVec>(meanId)};
}

void kgp_LinearShapeModel::correct(const kgp_SpatialGraph& in, int32_t dimensions,
                                   kgp_SpatialGraph& out) const {
  checkSizes(*this);
  kts_Float2DAlt alignment = kgp_alt2D(in, graph, kts_RIGID_MIRROR);
  kgp_SpatialGraph aligned = in;
  aligned.transform(kts_Float3DAlt(alignment), aligned, kgp_ALL_NODES);

  kge_Cluster2D points = completedPoints(graph, aligned);
  project(*this, dimensions, points);
  points.transform(alignment.invert());
  out = graph;
  out.setPositions(points);
}
