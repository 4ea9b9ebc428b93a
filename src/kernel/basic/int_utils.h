// Integers in another width or signedness.
#pragma once

#include <algorithm>
#include <cstdint>

#include "kernel/basic/int_arr.h"

// The nearest int32.
inline int32_t kbs_saturate(int64_t value) {
  return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// An array of packed bits as the unsigned words that they are.
inline const uint32_t* kbs_words(const kbs_IntArr& array) {
  return reinterpret_cast<const uint32_t*>(array.data());
}
