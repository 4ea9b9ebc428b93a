// A vector map that a model may leave out.
#pragma once

#include "kernel/basic/object_ref.h"
#include "tensor/float_vec.h"
#include "tensor/vector_map.h"

// `in` itself when the reference is empty; otherwise `room`, filled with the map's result.
inline const kts_FloatVec& qfs_mapIfAny(const kbs_ObjectRef& map, const kts_FloatVec& in,
                                        kts_FloatVec& room) {
  if (!map) return in;
  map.as<kts_VectorMap>().map(in, room);
  return room;
}
