// The score function of the templates.
#pragma once

#include <algorithm>
#include <cstdint>

// About 1 / (1 + exp(-x)), in 40 linear pieces from -10 to 10; 1e-5 and 0.99999 outside. NaN gives
// 1e-5.
float kvc_logistic(float x);
// The same for many values, in place. `count` is a multiple of 8.
void kvc_logistics(float* values, int32_t count);

// The "Fermi score" is logistic((raw - centre) * factor), with the mean centre and the mean factor
// of two cues. `raw` is float or double: the difference and the product are taken in its precision.
template <class Real>
float kvc_fermiArgument(Real raw, float centerA, float centerB, float factorA, float factorB) {
  const float center = (centerA + centerB) * 0.5f;
  const float factor = (factorA + factorB) * 0.5f;
  return float((raw - center) * factor);
}
template <class Real>
float kvc_fermiScore(Real raw, float centerA, float centerB, float factorA, float factorB) {
  return kvc_logistic(kvc_fermiArgument(raw, centerA, centerB, factorA, factorB));
}

// Clamps to [0, 1]; NaN gives 0.
inline float kvc_clampScore(float score) { return score > 0.0f ? std::min(score, 1.0f) : 0.0f; }
