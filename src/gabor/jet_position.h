// Points between the pixels and beyond the borders of a picture.
#pragma once

#include "gabor/phase_math.h"
#include "kernel/basic/phase.h"
#include "tensor/float2d_vec.h"

// Wraps an index around into [0, size).
inline int32_t kgc_wrapped(int32_t i, int32_t size) {
  const int32_t rest = i % size;
  return rest < 0 ? rest + size : rest;
}

struct kgc_NearestPixel {
  kgc_NearestPixel(float px, float py)
      : x(int16_t(krt_roundToInt32(px))),
        y(int16_t(krt_roundToInt32(py))),
        dx(px - float(x)),
        dy(py - float(y)) {}

  int32_t x;
  int32_t y;
  float dx;  // from the pixel to the point
  float dy;

  // Shifts the phases of the pixel's jet to those at the exact point.
  void movePhases(kbs_AbsPhase* coeffs, const kts_Float2DVec* k, int32_t count) const {
    if (dx == 0 && dy == 0) return;
    for (int32_t i = 0; i < count; ++i)
      coeffs[i].phase.value += kgc_phaseFromRadians(dx * k[i].x - dy * k[i].y);
  }
};
