/*
 * Gives the application a graph and a box made from the record's landmarks. The graph is either a
 * given one warped onto the landmarks or a selection of the landmarks themselves. Whether it can
 * be made is settled before anything is written, so a refused face gets neither graph nor box from
 * here.
 */
#include "facerec/landmarker/facade_graph_creator.h"

#include <algorithm>

#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"

KBS_CLASS(qfr_FacadeGraphCreator, kpi_Module);

void qfr_FacadeGraphCreator::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  // A copy, since a record may hold one graph under both ids.
  const kgp_SpatialGraph landmarks = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  if (outGraphRef) {
    kgp_SpatialGraph graph(outGraphRef.as<kgp_Graph>());
    // The warp needs nodes that both graphs have. An empty graph has nothing to place and is let
    // through.
    if (graph.nodeCount() > 0 && kgp_commonNodeCount(graph, landmarks) == 0)
      return record_.setApproved(false);
    kgp_warpOnto(graph, landmarks);
    record_.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH) = graph;
  } else {
    const std::optional<kbs_IntArr> picked = pickedIndices(landmarks);
    if (!picked) return record_.setApproved(false);
    auto& facade = record_.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
    facade.clear();
    for (const int32_t index : *picked) *facade.appendNode() = landmarks.node(index);
  }
  record_.make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX) = landmarks.boundingBox(kgp_ALL_NODES);
}

int32_t qfr_FacadeGraphCreator::indexOfListedNode(const kgp_SpatialGraph& landmarks,
                                                  int32_t id) const {
  for (int32_t i = 0; i < landmarks.nodeCount(); ++i) {
    const kgp_SpatialNode& node = landmarks.node(i);
    // The node must have every bit of the mask; a mask of 0 accepts any node with the id.
    if (node.id == id && (node.groupBitField.word & groupBfMask.word) == groupBfMask.word) return i;
  }
  return -1;
}

// Each listed node changes places with the one that stood where it belongs.
std::optional<kbs_IntArr> qfr_FacadeGraphCreator::pickedIndices(
    const kgp_SpatialGraph& landmarks) const {
  krt_require(idArr.size() <= maxNodes);
  if (idArr.size() > landmarks.nodeCount()) return {};
  kbs_IntArr order(landmarks.nodeCount());
  order.setIndexSequence(kbs_ASCENDING);
  for (int32_t place = 0; place < idArr.size(); ++place) {
    const int32_t index = indexOfListedNode(landmarks, idArr[place]);
    if (index < 0) return {};
    // With five landmarks and listed nodes at 3 and 0, the order 0 1 2 3 4 becomes 3 1 2 0 4 and
    // then 3 0 2 1 4. If `maxNodes` is 3, nodes 3, 0 and 2 are picked. Swapping keeps each index
    // in the order exactly once, so `indexOf` finds it.
    std::swap(order[place], order[order.indexOf(index)]);
  }
  order.resize(std::min(maxNodes, landmarks.nodeCount()));
  return order;
}

void qfr_FacadeGraphCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(102);
  io("id arr = ", idArr);
  io("group bf mask = ", groupBfMask);
  if (version >= 101) io("max nodes = ", maxNodes);
  if (version >= 102) io("out graph ref = ", outGraphRef);
}
