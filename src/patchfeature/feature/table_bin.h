// Most patch features end in a lookup table. This is how a response picks its entry.
#pragma once

#include <algorithm>

#include "kernel/runtime/convert.h"

// The nearest entry of a table of at least one. The rounded value wraps around at 16 bits first, as
// it did when the models were trained; NaN and values beyond 32 bits give entry 0.
inline int32_t qpf_tableBin(float response, int32_t tableSize) {
  return std::clamp<int32_t>(int16_t(krt_roundToInt32(response)), 0, tableSize - 1);
}
