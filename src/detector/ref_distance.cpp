/*
 * Measures how far apart two nodes of a graph are and streams the wanted distance with their ids.
 */
#include "detector/ref_distance.h"

#include "detector/pose_geometry.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_RefDistance, kbs_Object);

float qde_RefDistance::compute(const kgp_SpatialGraph& graph) const {
  const std::optional<kts_Float3DVec> difference = qde_nodeDifference(graph, id1, id2);
  // Depth counts here, unlike in qde_nodeDistance: a difference of (3, 4, 12) gives 13, not 5.
  return difference ? float(difference->norm()) : -1;
}

void qde_RefDistance::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("id1 =  ", id1);
  io("id2 =  ", id2);
  io("value = ", value);
}

void qde_RefDistance::field(kbs_FieldIo& io, const char* label, bool oldForm) {
  if (!oldForm) return io(label, *this);
  set(0, 1, 0);
  io(label, value);
}
