/*
 * Gives graph maps their defaults: copying goes through the virtual assign, comparing looks only
 * at the class, and mapping any object casts it and calls the typed form.
 */
#include "graph/spatial_map.h"

#include "graph/spatial_graph.h"
#include "kernel/runtime/object_class.h"

kbs_Object& kgp_SpatialMap::copy(const kbs_Object& other) {
  return assign(kbs_as<kgp_SpatialMap>(other));
}
bool kgp_SpatialMap::operator==(const kbs_Object& other) const {
  return kbs_maybe<kgp_SpatialMap>(&other) != nullptr;
}
void kgp_SpatialMap::map(const kgp_SpatialGraph&, kgp_SpatialGraph&) const { krt_fatal(); }
void kgp_SpatialMap::map(const kbs_Object& in, kgp_SpatialGraph& out) const {
  map(kbs_as<kgp_SpatialGraph>(in), out);
}

KBS_ABSTRACT_CLASS(kgp_SpatialMap, kbs_Object);
