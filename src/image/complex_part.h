// One part of a complex pixel, by number: 1 real, 2 imaginary, 3 magnitude.
#pragma once

#include "kernel/basic/phase.h"

inline float kim_complexPart(const kbs_Complex& pixel, int32_t part) {
  return part == 1 ? pixel.re : part == 2 ? pixel.im : pixel.abs();
}
inline float kim_complexPart(const kbs_AbsPhase& pixel, int32_t part) {
  return part == 1   ? pixel.abs * pixel.phase.cos()
         : part == 2 ? pixel.abs * pixel.phase.sin()
                     : pixel.abs;
}
