#include "rectfeature/scan/reference_graph.h"

// A mirror makes the left eye a right one. Landmarks in the middle of the face keep their ids.
static int32_t idOnOtherSide(int32_t id) {
  static constexpr int32_t pairs[][2] = {
      {0, 1},       {2, 5},       {3, 4},       {12, 13},     {43, 44},    {202, 203}, {220, 224},
      {221, 227},   {222, 226},   {223, 225},   {230, 231},   {234, 235},  {240, 241}, {242, 243},
      {244, 245},   {246, 247},   {300, 302},   {301, 303},   {304, 305},  {315, 316}, {8002, 8004},
      {8003, 8005}, {8012, 8014}, {8013, 8015}, {8022, 8024}, {8023, 8025}};
  for (const auto& [left, right] : pairs) {
    if (id == left) return right;
    if (id == right) return left;
  }
  return id;
}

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

kgp_SpatialGraph krf_mirroredReferenceGraph(const krf_Feature& feature) {
  const kgp_SpatialGraph trained = krf_referenceGraph(feature);
  kgp_SpatialGraph graph = trained;
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kgp_SpatialNode& node = graph.node(i);
    // Callers may go by the order of the nodes, so two eyes exchange their positions.
    const int32_t otherId = idOnOtherSide(node.id);
    const int32_t other = trained.indexOfId(otherId);
    if (other >= 0)
      node.position = trained.node(other).position;
    else
      node.id = otherId;
    node.position.x = float(feature.patchWidth()) - node.position.x;
  }
  return graph;
}
