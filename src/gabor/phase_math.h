// Radians and 16-bit phases, 65536 to a full turn.
#pragma once

#include <cstdint>

#include "kernel/runtime/convert.h"

inline constexpr double kgc_PHASES_PER_RADIAN = 10430.378350470453;     // 32768 / pi
inline constexpr double kgc_RADIANS_PER_PHASE = 9.587379924285257e-05;  // pi / 32768

inline uint16_t kgc_phaseFromRadians(double radians) {
  return uint16_t(krt_roundToInt32(radians * kgc_PHASES_PER_RADIAN));
}

// A difference of 16-bit phases in radians, wrapped to [-pi, pi).
inline double kgc_phaseResidue(uint32_t difference) {
  return int16_t(uint16_t(difference)) * kgc_RADIANS_PER_PHASE;
}
