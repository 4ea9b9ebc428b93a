/*
 * Runs the stages in order and returns at the first score outside its thresholds, so later stages
 * cost nothing once one is sure. A stage is either another map, which is called, or a weight
 * vector, whose dot product with the input is the score.
 */
#include "cue/bits/classifier_cascade.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_CLASS(qfh_ClassifierCascade, kts_ScalarMap);

float qfh_ClassifierCascade::map(const kts_FloatVec& x) const {
  const int32_t count = stages.size();
  if (count == 0) return 0;
  krt_require(upperThresholds.size() >= count && lowerThresholds.size() >= count);
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    const float score = stageScore(i, x);
    const float lower = lowerThresholds[i];
    const float upper = upperThresholds[i];
    // With a lower threshold of 2, a score of 0 gives -2 * 0.25 - 0.5 = -1.
    if (score < lower) return (score - lower) * 0.25f - 0.5f;
    if (score > upper) return (score - upper) * 0.25f + 0.5f;
    sum += (score - lower) / (upper - lower);
  }
  return sum / float(count) - 0.5f;
}

float qfh_ClassifierCascade::stageScore(int32_t stage, const kts_FloatVec& x) const {
  const auto* weights = kbs_maybe<kts_FloatVec>(stages.element(stage));
  if (!weights) return stages.elementAs<kts_ScalarMap>(stage).map(x);
  // Longer weights would make the dot product read past the end of x.
  krt_require(weights->size() <= x.size());
  return kbs_dotProductFloat(weights->data(), x.data(), weights->size());
}

void qfh_ClassifierCascade::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cl arr = ", stages);
  io("ut arr = ", upperThresholds);
  io("lt arr = ", lowerThresholds);
}
