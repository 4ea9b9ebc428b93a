// The geometry of a window: (x, y, scale) in a kts_Float3DVec, or its size in whole pixels.
#pragma once

#include <algorithm>
#include <optional>

#include "kernel/runtime/convert.h"
#include "rectfeature/feature.h"
#include "tensor/float3d_vec.h"

// False for NaN and for lengths that fit no image. Two that pass can be added in 32 bits.
inline bool krf_isPixelLength(float length) { return length >= -1e9f && length <= 1e9f; }

struct krf_WindowSize {
  int32_t width = 0;
  int32_t height = 0;

  // A turned patch may be as wide as the upright one is high. The result has room for both.
  krf_WindowSize inMirrorMode(int32_t mirrorMode) const {
    if (!(mirrorMode & krf_SWAP_XY)) return *this;
    return {std::max(width, height), std::max(width, height)};
  }
};

// Nothing when the size is negative, NaN or too large for any image.
inline std::optional<krf_WindowSize> krf_windowSize(const krf_Feature& feature, float scale) {
  const float width = float(feature.patchWidth()) * scale;
  const float height = float(feature.patchHeight()) * scale;
  if (!krf_isPixelLength(width) || !krf_isPixelLength(height)) return std::nullopt;
  const krf_WindowSize size = {krt_roundToInt32(width), krt_roundToInt32(height)};
  if (size.width < 0 || size.height < 0) return std::nullopt;
  return size;
}

// Window corners from (left, top) in steps, up to but not including right and bottom.
struct krf_CornerGrid {
  int32_t left = 0, top = 0, right = 0, bottom = 0;
  int32_t stepX = 1, stepY = 1;

  krf_CornerGrid clippedTo(const krf_CornerGrid& bounds) const {
    return {std::max(left, bounds.left),
            std::max(top, bounds.top),
            std::min(right, bounds.right),
            std::min(bottom, bounds.bottom),
            stepX,
            stepY};
  }
};

// All corners at which a feature may be evaluated with a window of that size.
inline krf_CornerGrid krf_cornersInside(const kim_IntImage& integral, krf_WindowSize size) {
  return {0, 0, integral.width() - size.width, integral.height() - size.height};
}

// Scores every window of the grid, row by row, and calls visit(x, y, score) in that order.
template <class Visit>
void krf_scoreGrid(const kim_IntImage& integral, const krf_Feature& feature,
                   const krf_CornerGrid& grid, float scale, std::optional<int32_t> mirrorMode,
                   Visit visit) {
  int32_t xs[krf_WindowRow::maxWindows];
  float scores[krf_WindowRow::maxWindows];
  for (int32_t y = grid.top; y < grid.bottom; y += grid.stepY) {
    for (int32_t x = grid.left; x < grid.right;) {
      size_t count = 0;
      for (; x < grid.right && count < std::size(xs); x += grid.stepX) xs[count++] = x;
      feature.evaluateRow(integral, {{xs, count}, y, scale, mirrorMode}, scores);
      for (size_t i = 0; i < count; ++i) visit(xs[i], y, scores[i]);
    }
  }
}
