// Makes one landmark graph of two.
#pragma once

#include "graph/spatial_graph.h"

// A merger has no state of its own here, so assigning changes nothing and equality asks only for
// the kind of object.
class kgp_GraphMerger : public kbs_ObjectImpl<kgp_GraphMerger, kbs_Object> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;  // any other merger
  virtual kgp_GraphMerger& assign(const kgp_GraphMerger&) { return *this; }

  virtual void merge(const kgp_SpatialGraph& first, const kgp_SpatialGraph& second,
                     kgp_SpatialGraph& out) const = 0;
  // A derived class that overrides one merge hides the other unless it has a using-declaration.
  virtual kgp_SpatialGraph merge(const kgp_SpatialGraph& first,
                                 const kgp_SpatialGraph& second) const;
};
