// The score of a cascade. Each stage has a margin, its response less its threshold, and the first
// negative margin ends the evaluation. A window that passes all n stages scores half its mean
// margin; a rejected one scores half of (the margins so far - n) / n.
#pragma once

#include <cstdint>

// The two ways to scale a sum differ in the last bit, and each family's thresholds rely on its own.
struct qde_DivideByStages {
  int32_t stages;
  float operator()(float sum) const { return 0.5f * sum / float(stages); }
};
struct qde_MultiplyByInverse {
  float inverseStages;
  float operator()(float sum) const { return sum * inverseStages * 0.5f; }
};

// `margin(i)` evaluates stage i, and `weight(i)` is what it counts in the sum. NaN passes a stage.
template <class Scale, class Margin, class Weight>
inline float qde_stagedScore(int32_t stages, Scale scale, Margin margin, Weight weight) {
  float sum = -float(stages);
  for (int32_t i = 0; i < stages; ++i) {
    const float stageMargin = margin(i);
    sum += weight(i) * stageMargin;
    if (stageMargin < 0) return scale(sum);
  }
  return scale(sum + float(stages));
}

template <class Scale, class Margin>
inline float qde_stagedScore(int32_t stages, Scale scale, Margin margin) {
  return qde_stagedScore(stages, scale, margin, [](int32_t) { return 1.0f; });
}
