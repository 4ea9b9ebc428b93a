// Small steps on feature vectors.
#pragma once

#include <cmath>

#include "kernel/basic/dot_product.h"
#include "tensor/float_vec.h"

// Euclidean length: 3 and 4 give 5.
inline float kts_length(const kts_FloatVec& vec) {
  return std::sqrt(kbs_dotProductFloat(vec.data(), vec.data(), vec.size()));
}

inline void kts_subtractMean(kts_FloatVec& vec) {
  // Taken once before the loop, which changes the values it rests on.
  const float mean = vec.mean();
  for (float& value : vec) value -= mean;
}
