// Merges two graphs of the same face by weighted means. The result has no edges, and its nodes
// have only ids and positions.
#pragma once

#include "graph/graph_merger.h"

class qde_StdGraphMerger : public kbs_ObjectImpl<qde_StdGraphMerger, kgp_GraphMerger> {
 public:
  bool useUnmatched1 = true;   // keeps the nodes that only the first graph has
  bool useUnmatched2 = false;  // and those that only the second has
  float matBalance = 0;        // the weight of the second graph's principal matrix
  float nodeBalance = 0.5f;    // and that of its nodes

  kgp_GraphMerger& assign(const kgp_GraphMerger& other) override;

  using kgp_GraphMerger::merge;
  void merge(const kgp_SpatialGraph& first, const kgp_SpatialGraph& second,
             kgp_SpatialGraph& out) const override;  // `out` may be one of the two

  void fields(kbs_FieldIo& io);
};
