// Windows as rectangles. A window is its corner and its scale; `width` and `height` are its size at
// scale 1.
#pragma once

#include <algorithm>

#include "tensor/float3d_vec.h"
#include "tensor/rect.h"

inline kts_FloatRect qde_windowRect(const kts_Float3DVec& corner, int32_t width, int32_t height) {
  return {corner.x, corner.y, corner.x + corner.z * float(width),
          corner.y + corner.z * float(height)};
}

// True for two windows that share more than `threshold` times the area of the smaller one.
struct qde_OverlapTest {
  float threshold;
  int32_t width;
  int32_t height;

  bool operator()(const kts_Float3DVec& first, const kts_Float3DVec& second) const {
    const auto area = [](const kts_FloatRect& rect) { return rect.width() * rect.height(); };
    const kts_FloatRect a = qde_windowRect(first, width, height);
    const kts_FloatRect b = qde_windowRect(second, width, height);
    return area(kts_FloatRect().intersect(a, b)) > threshold * std::min(area(a), area(b));
  }
};
