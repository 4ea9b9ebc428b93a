// Tells how similar two landmark graphs are.
#pragma once

#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;

class kgp_GraphMetric : public kbs_ObjectImpl<kgp_GraphMetric, kbs_Object> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;
  bool operator==(const kbs_Object& other) const override;  // any other metric
  virtual kgp_GraphMetric& assign(const kgp_GraphMetric&) { return *this; }

  virtual float similarity(const kgp_SpatialGraph& a, const kgp_SpatialGraph& b) const;
  virtual float similarity(const kbs_Object& a, const kbs_Object& b) const = 0;
};

// By the distances of the nodes with common ids, as they stand.
class kgp_StdGraphMetric : public kbs_ObjectImpl<kgp_StdGraphMetric, kgp_GraphMetric> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;
  kgp_GraphMetric& assign(const kgp_GraphMetric& other) override;
  void fields(kbs_FieldIo& io);

  using kgp_GraphMetric::similarity;
  float similarity(const kbs_Object& a, const kbs_Object& b) const override;
};
