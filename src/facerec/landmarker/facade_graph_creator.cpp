#include "facerec/landmarker/facade_graph_creator.h"

#include <algorithm>

#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_FacadeGraphCreator, kpi_Module);

void qfr_FacadeGraphCreator::inProcess() {
  // A copy, since a record may hold one graph under both ids.
  const kgp_SpatialGraph landmarks = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  record_.make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX) = landmarks.boundingBox(kgp_ALL_NODES);

  auto& facade = record_.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
  if (outGraphRef) {
    facade = kgp_SpatialGraph(outGraphRef.as<kgp_Graph>());
    kgp_warpOnto(facade, landmarks);
  } else {
    facade.clear();
    for (const int32_t index : pickedIndices(landmarks))
      *facade.appendNode() = landmarks.node(index);
  }
}

int32_t qfr_FacadeGraphCreator::indexOfListedNode(const kgp_SpatialGraph& landmarks,
                                                  int32_t id) const {
  for (int32_t i = 0; i < landmarks.nodeCount(); ++i) {
    const kgp_SpatialNode& node = landmarks.node(i);
    if (node.id == id && (node.groupBitField.word & groupBfMask.word) == groupBfMask.word) return i;
  }
  krt_fatal();
}

// Each listed node changes places with the one that stood where it belongs.
kbs_IntArr qfr_FacadeGraphCreator::pickedIndices(const kgp_SpatialGraph& landmarks) const {
  const int32_t count = std::min(maxNodes, landmarks.nodeCount());
  krt_require(idArr.size() <= count);
  kbs_IntArr order(landmarks.nodeCount());
  order.setIndexSequence(kbs_ASCENDING);
  for (int32_t place = 0; place < idArr.size(); ++place)
    std::swap(order[place], order[order.indexOf(indexOfListedNode(landmarks, idArr[place]))]);
  order.resize(count);
  return order;
}

void qfr_FacadeGraphCreator::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(102);
  io("id arr = ", idArr);
  io("group bf mask = ", groupBfMask);
  if (version >= 101) io("max nodes = ", maxNodes);
  if (version >= 102) io("out graph ref = ", outGraphRef);
}
