// An integrator combines the similarities of a graph's nodes into one score. kvc_GraphTrainParam is
// the base of the settings with which graphs are trained.
#pragma once

#include "kernel/runtime/object_impl.h"

class kbs_FloatArr;

class kvc_Integrator : public kbs_ObjectImpl<kvc_Integrator, kbs_Object> {
 public:
  virtual float integrate(const kbs_FloatArr& sims) const = 0;
};

class kvc_GraphTrainParam : public kbs_ObjectImpl<kvc_GraphTrainParam, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // true for any such settings
};
