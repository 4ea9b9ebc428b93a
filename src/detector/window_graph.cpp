/*
 * Changes node positions in place, by scale and shift or by a turn that keeps z.
 */
#include "detector/window_graph.h"

void qde_moveOntoWindow(kgp_SpatialGraph& graph, const kts_Float3DVec& window) {
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kts_Float3DVec& position = graph.node(i).position;
    // Scaling comes first, since the corner is already in picture coordinates: x = 10 in the
    // window (100, 50, 2) becomes 120.
    position *= window.z;
    position += {window.x, window.y, 0};
  }
}

void qde_turnInPlane(kgp_SpatialGraph& graph, float angle, const kts_Float2DVec& centre) {
  if (angle == 0) return;
  kts_Float2DAlt rotation;
  rotation.initRotation(angle, centre);
  for (int32_t i = 0; i < graph.nodeCount(); ++i) {
    kts_Float3DVec& position = graph.node(i).position;
    const kts_Float2DVec turned = rotation.map(kts_Float2DVec(position));
    position = {turned.x, turned.y, position.z};
  }
}
