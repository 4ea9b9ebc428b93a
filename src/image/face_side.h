// The limit for the work image of one face. Real models ask for some hundred pixels a side; without
// a limit, one damaged number would take gigabytes.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"

inline constexpr int32_t kim_MAX_FACE_SIDE = 4096;

// A side that a model gives to such an image, truncated to an integer. Fatal when it is NaN,
// negative or above the limit. Sizes that follow the face in the picture may be larger.
inline int32_t kim_faceSide(double length) {
  krt_require(length >= 0 && length < kim_MAX_FACE_SIDE + 1);
  return int32_t(length);
}
