#include "rectfeature/scan/reference_graph.h"

kgp_SpatialGraph krf_referenceGraph(const krf_Feature& feature) {
  constexpr int32_t referencePointGroup = 3;
  const kge_Cluster2D& points = feature.refCluster();
  const kbs_IntArr& ids = feature.refIdArr();
  krt_require(ids.size() >= points.size());

  kgp_SpatialGraph graph;
  for (int32_t i = 0; i < points.size(); ++i) {
    kgp_SpatialNode& node = *graph.appendNode();
    node.id = ids[i];
    node.groupBitField.setBit(referencePointGroup, true);
    node.position = kts_Float3DVec(points[i]);
  }
  return graph;
}
