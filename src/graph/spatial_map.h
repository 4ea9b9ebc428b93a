// Maps a landmark graph onto another one: a model of shapes, for example.
#pragma once

#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;

class kgp_SpatialMap : public kbs_ObjectImpl<kgp_SpatialMap, kbs_Object> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;  // any other map
  virtual kgp_SpatialMap& assign(const kgp_SpatialMap&) { return *this; }

  virtual void map(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const;  // fatal here
  virtual void map(const kbs_Object& in, kgp_SpatialGraph& out) const;
};
