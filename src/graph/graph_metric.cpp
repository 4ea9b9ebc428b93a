/*
 * Compares graphs through a general entry for objects and a typed one for spatial graphs. The
 * typed call forwards to the general one, which the standard metric implements by casting back and
 * calling kgp_similarity().
 */
#include "graph/graph_metric.h"

#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"

kbs_Object& kgp_GraphMetric::copy(const kbs_Object& other) {
  return assign(kbs_as<kgp_GraphMetric>(other));
}
bool kgp_GraphMetric::operator==(const kbs_Object& other) const {
  return kbs_maybe<kgp_GraphMetric>(&other) != nullptr;
}
float kgp_GraphMetric::similarity(const kgp_SpatialGraph& a, const kgp_SpatialGraph& b) const {
  // The casts select the overload for objects; without them this function would call itself
  // without end.
  return similarity(static_cast<const kbs_Object&>(a), static_cast<const kbs_Object&>(b));
}

KBS_ABSTRACT_CLASS(kgp_GraphMetric, kbs_Object);

kbs_Object& kgp_StdGraphMetric::copy(const kbs_Object& other) {
  // There is no state to take, so the cast's result goes unused.
  kbs_as<kgp_StdGraphMetric>(other);
  return *this;
}
kgp_GraphMetric& kgp_StdGraphMetric::assign(const kgp_GraphMetric& other) {
  copy(other);
  return *this;
}
void kgp_StdGraphMetric::fields(kbs_FieldIo& io) { io.bareVersion(100); }
float kgp_StdGraphMetric::similarity(const kbs_Object& a, const kbs_Object& b) const {
  return kgp_similarity(kbs_as<kgp_SpatialGraph>(a), kbs_as<kgp_SpatialGraph>(b));
}

KBS_CLASS(kgp_StdGraphMetric, kgp_GraphMetric);
