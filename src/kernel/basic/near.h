// Equality of floats up to their last few digits.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// The difference is taken in the type of the values, the rest in double.
inline bool kts_near(float a, float b) {
  return std::fabs(double(a - b)) <= double(std::max(std::fabs(a), std::fabs(b))) * double(1e-4f);
}
inline bool kts_near(double a, double b) {
  return std::fabs(a - b) <= std::max(std::fabs(a), std::fabs(b)) * 0.0001;
}

template <class Array>
bool kts_allNear(const Array& a, const Array& b) {
  if (a.size() != b.size()) return false;
  for (int32_t i = 0; i < a.size(); ++i)
    if (!kts_near(a[i], b[i])) return false;
  return true;
}
