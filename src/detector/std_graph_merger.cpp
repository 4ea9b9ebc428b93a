/*
 * Merges two graphs by matching their nodes by id. Matched nodes are blended, and the others are
 * copied if the flag for their graph is set. The result keeps the first graph's order, followed by
 * what only the second has.
 */
#include "detector/std_graph_merger.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qde_StdGraphMerger, kgp_GraphMerger);

// A balance of 0 keeps the first value and 1 the second; 0.25 blends 10 and 20 into 12.5. Both
// arguments are copies, so scaling them in place leaves the graphs untouched.
template <class T>
static T blend(T first, T second, float balance) {
  first *= 1 - balance;
  second *= balance;
  return first + second;
}

kgp_GraphMerger& qde_StdGraphMerger::assign(const kgp_GraphMerger& other) {
  return *this = kbs_as<qde_StdGraphMerger>(other);
}

void qde_StdGraphMerger::merge(const kgp_SpatialGraph& first, const kgp_SpatialGraph& second,
                               kgp_SpatialGraph& out) const {
  // Built apart and assigned at the end, because writing to `out` earlier would change an input
  // that is still being read.
  kgp_SpatialGraph merged;
  merged.principalMat = blend(first.principalMat, second.principalMat, matBalance);
  const auto append = [&](int32_t id, const kts_Float3DVec& position) {
    kgp_SpatialNode& node = *merged.appendNode();
    node.id = id;
    node.position = position;
  };

  const kbs_IntArr firstIds = first.idArr(kgp_ALL_NODES);
  const kbs_IntArr secondIds = second.idArr(kgp_ALL_NODES);
  for (int32_t i = 0; i < first.nodeCount(); ++i) {
    const kgp_SpatialNode& node = first.node(i);
    if (secondIds.contains(node.id)) {
      const kgp_SpatialNode& match = second.node(second.indexOfId(node.id));
      append(node.id, blend(node.position, match.position, nodeBalance));
    } else if (useUnmatched1) {
      append(node.id, node.position);
    }
  }
  for (int32_t i = 0; useUnmatched2 && i < second.nodeCount(); ++i) {
    const kgp_SpatialNode& node = second.node(i);
    if (!firstIds.contains(node.id)) append(node.id, node.position);
  }
  out = merged;
}

void qde_StdGraphMerger::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io.optional("use unmatched 1 = ", useUnmatched1);
  io.optional("use unmatched 2 = ", useUnmatched2);
  io.optional("mat balance =     ", matBalance);
  io.optional("node balance =    ", nodeBalance);
}
