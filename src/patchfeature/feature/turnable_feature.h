// What the two forms of rectangle features share.
#pragma once

#include <cstdint>

#include "patchfeature/feature/feature.h"

// The activity of a window that fails at this stage: the later, the nearer to 0.
inline float qpf_rejectedAt(int32_t stage) { return float(-1.0 / (double(stage) + 1)); }

// A feature of rectangles, which can be turned and mirrored by moving their corners.
class qpf_TurnableFeature : public qpf_SizedFeature {
 public:
  bool judgesWindows() const final { return true; }
  void rotateClockwise() final { transform(Transform::clockwise); }
  void rotateCounterClockwise() final { transform(Transform::counterClockwise); }
  void mirrorLeftRight() final { transform(Transform::leftRight); }
  void mirrorTopBottom() final { transform(Transform::topBottom); }

 protected:
  enum class Transform { clockwise, counterClockwise, leftRight, topBottom };
  // A point of the integral image's grid, which reaches from 0 to the patch's width and height.
  struct GridPoint {
    int64_t x;
    int64_t y;
  };

  virtual void transform(Transform how) = 0;

  // Both go by the patch size before the transform.
  GridPoint transformed(const GridPoint& point, Transform how) const;
  qpf_Size transformedSize(Transform how) const;

  static int16_t toWord(int64_t value);  // fatal beyond +-32767
};
