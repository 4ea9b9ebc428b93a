// The parameter of an outline extractor, as model files hold it. The class only stores it.
#pragma once

#include "kernel/runtime/object_impl.h"

class kim_BoundaryExtractor : public kbs_ObjectImpl<kim_BoundaryExtractor, kbs_Object> {
 public:
  float maxArcError = 2;

  bool operator==(const kbs_Object& other) const override;  // true for any boundary extractor
  void fields(kbs_FieldIo& io);
};
