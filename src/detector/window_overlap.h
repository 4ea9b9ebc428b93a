// Windows as rectangles. A window is its corner and its scale; `width` and `height` are its size at
// scale 1.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "tensor/float3d_vec.h"
#include "tensor/rect.h"

inline kts_FloatRect qde_windowRect(const kts_Float3DVec& corner, int32_t width, int32_t height) {
  return {corner.x, corner.y, corner.x + corner.z * float(width),
          corner.y + corner.z * float(height)};
}

// A box with finite corners about a window. Two windows can overlap only if their reaches touch.
struct qde_Reach {
  float left, top, right, bottom;

  bool operator==(const qde_Reach&) const = default;
};
inline constexpr qde_Reach qde_EVERYWHERE = {-FLT_MAX, -FLT_MAX, FLT_MAX, FLT_MAX};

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

  // A window can overlap others that it doesn't touch when the area that it asks for is negative,
  // or when NaN or infinity takes part.
  qde_Reach reach(const kts_Float3DVec& corner) const {
    const kts_FloatRect rect = qde_windowRect(corner, width, height);
    const float area = rect.width() * rect.height();
    if (!std::isfinite(area) || threshold * area < 0) return qde_EVERYWHERE;
    return {rect.vecMin.x, rect.vecMin.y, rect.vecMax.x, rect.vecMax.y};
  }
};
