// The index of the first maximum of an array. Clustering needs it after each template it places.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cstdint>

inline int32_t qfr_firstLargest(const float* values, int32_t n) {  // n when all are NaN
  constexpr int32_t lanes = 32;
  float largest[lanes];
  std::fill_n(largest, lanes, -FLT_MAX);
  int32_t i = 0;
  for (; i + lanes <= n; i += lanes)
    for (int32_t j = 0; j < lanes; ++j)
      largest[j] = values[i + j] > largest[j] ? values[i + j] : largest[j];
  for (; i < n; ++i) largest[0] = values[i] > largest[0] ? values[i] : largest[0];
  return int32_t(std::find(values, values + n, *std::max_element(largest, largest + lanes)) -
                 values);
}
