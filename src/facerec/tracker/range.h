// The two ends of a tracker's setting.
#pragma once

#include "kernel/runtime/object_impl.h"

class qtr_Range : public kbs_ObjectImpl<qtr_Range, kbs_Object> {
 public:
  qtr_Range() = default;
  qtr_Range(float minA, float maxA) : min(minA), max(maxA) {}

  float min = 0;
  float max = 0;

  float width() const { return max - min; }
  // What a quality or smoothness chooses: the maximum at 0, the minimum at 1.
  float at(float setting) const { return max - width() * setting; }

  ksm_InStream& read(ksm_InStream& in) override;  // text may also be "[ min, max ]"
  void fields(kbs_FieldIo& io);
};
