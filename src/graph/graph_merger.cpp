/*
 * Supplies the parts that mergers share. The merge that returns its result fills an empty graph
 * through the abstract one, so a derived class implements just that.
 */
#include "graph/graph_merger.h"

#include "kernel/runtime/object_class.h"

kbs_Object& kgp_GraphMerger::copy(const kbs_Object& other) {
  return assign(kbs_as<kgp_GraphMerger>(other));
}
bool kgp_GraphMerger::operator==(const kbs_Object& other) const {
  return kbs_maybe<kgp_GraphMerger>(&other) != nullptr;
}
kgp_SpatialGraph kgp_GraphMerger::merge(const kgp_SpatialGraph& first,
                                        const kgp_SpatialGraph& second) const {
  kgp_SpatialGraph out;
  merge(first, second, out);
  return out;
}

KBS_ABSTRACT_CLASS(kgp_GraphMerger, kbs_Object);
