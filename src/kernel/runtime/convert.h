// Float to integer with a defined result for every input: NaN and values outside int32 give
// -2^31, as the processor's own conversion does. A plain cast is undefined there.
#pragma once

#include <bit>
#include <cfloat>
#include <cmath>
#include <cstdint>

#if defined(__FAST_MATH__) || FLT_EVAL_METHOD > 0
#error "Results would differ from other machines: build with the options of exact_floats.cmake."
#endif

inline int32_t krt_toInt32(double value) {  // toward zero
  return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int32_t>(value) : INT32_MIN;
}
inline int32_t krt_toInt32(float value) {
  return value >= -2147483648.0f && value < 2147483648.0f ? static_cast<int32_t>(value) : INT32_MIN;
}
// Nearest, ties to even. Adding 1.5 * 2^52 rounds to an integer and leaves it in the lowest bits; a
// library call for each pixel or feature would cost more than all the rest.
inline int32_t krt_roundToInt32(double value) {
  if (!(value >= -2147483648.5 && value < 2147483647.5)) return INT32_MIN;
  return int32_t(uint32_t(std::bit_cast<uint64_t>(value + 6755399441055744.0)));
}
inline int32_t krt_roundToInt32(float value) { return krt_roundToInt32(double(value)); }
inline int64_t krt_toInt64(double value) {
  return value >= -9223372036854775808.0 && value < 9223372036854775808.0
             ? static_cast<int64_t>(value)
             : INT64_MIN;
}
