// The part of a picture that a scan is asked to look at.
#pragma once

#include <algorithm>

#include "tensor/rect.h"

// What lies in a picture of that size. A region that misses it ends up empty, on the picture's
// edge.
inline kts_IntRect qde_clippedRegion(const kts_IntRect& region, int32_t width, int32_t height) {
  const int32_t left = std::clamp(region.vecMin.x, 0, width);
  const int32_t top = std::clamp(region.vecMin.y, 0, height);
  return {left, top, std::clamp(region.vecMax.x, left, width),
          std::clamp(region.vecMax.y, top, height)};
}
