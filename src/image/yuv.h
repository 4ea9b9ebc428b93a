// Colour formulas, the same wherever colour meets grey: fixed point with 16 fraction bits, rounded.
#pragma once

#include <algorithm>

#include "kernel/basic/colour.h"

inline uint8_t kim_clampToByte(int32_t value) { return uint8_t(std::clamp(value, 0, 255)); }

inline uint8_t kim_grey(int32_t r, int32_t g, int32_t b) {
  return uint8_t((19596 * r + 38469 * g + 7471 * b + 32768) >> 16);
}
inline uint8_t kim_grey(const kbs_RGB& p) { return kim_grey(p.r, p.g, p.b); }

inline kbs_UV kim_chroma(int32_t r, int32_t g, int32_t b) {
  return {uint8_t(((28443 * b - 18874 * g - 9568 * r + 32768) >> 16) + 128),
          kim_clampToByte(((40436 * r - 33883 * g - 6554 * b + 32768) >> 16) + 128)};
}
inline kbs_UV kim_chroma(const kbs_RGB& p) { return kim_chroma(p.r, p.g, p.b); }

// What a chroma pair adds to the channels of each pixel that it colours.
struct kim_ChromaShift {
  int32_t r;
  int32_t g;
  int32_t b;

  explicit kim_ChromaShift(const kbs_UV& uv)
      : r(74442 * (uv.v - 128) + 32768),
        g(-25947 * (uv.u - 128) - 37899 * (uv.v - 128) + 32768),
        b(133770 * (uv.u - 128) + 32768) {}
};
inline kbs_RGB kim_colour(uint8_t grey, const kim_ChromaShift& shift) {
  const int32_t y = grey << 16;
  return {kim_clampToByte((y + shift.r) >> 16), kim_clampToByte((y + shift.g) >> 16),
          kim_clampToByte((y + shift.b) >> 16)};
}
