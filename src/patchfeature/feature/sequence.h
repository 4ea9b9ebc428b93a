// A boosted cascade of patch features: it adds up their activities and may decide after each one.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "patchfeature/feature/feature.h"

class qpf_Sequence : public kbs_ObjectImpl<qpf_Sequence, qpf_SizedFeature> {
 public:
  kbs_ObjectArr featureArr;
  // Thresholds on the running sum after each member. Members beyond their ends are only added.
  kbs_FloatArr accThrArr;
  kbs_FloatArr rejThrArr;
  // In place of the sum, answer below -0.5 for an early rejection, from 0.5 on for an early
  // acceptance, and in between otherwise.
  bool normalizedOutput = false;

  qpf_Size extent() const override;  // covers the largest member
  float activity(const uint8_t* patch, int32_t stride, float mean, float invDev) const override;

  void fields(kbs_FieldIo& io);
};
