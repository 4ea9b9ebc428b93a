// Asks one classifier after another until one of them is sure. The result is at most -0.5 when a
// stage scores below its lower threshold and at least 0.5 when one scores above its upper one.
// Otherwise it lies between these, by where the scores lie between their thresholds on average.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "tensor/scalar_map.h"

class qfh_ClassifierCascade : public kbs_ObjectImpl<qfh_ClassifierCascade, kts_ScalarMap> {
 public:
  // Each is a kts_ScalarMap, or a kts_FloatVec of weights for the leading elements of the vector.
  kbs_ObjectArr stages;
  kbs_FloatArr upperThresholds;  // one for each stage
  kbs_FloatArr lowerThresholds;

  float map(const kts_FloatVec& x) const override;  // 0 without stages

  void fields(kbs_FieldIo& io);

 private:
  float stageScore(int32_t stage, const kts_FloatVec& x) const;
};
