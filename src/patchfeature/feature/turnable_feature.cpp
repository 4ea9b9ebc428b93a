/*
 * Carries grid points and patch sizes through quarter turns and mirrorings, and narrows the
 * results to 16 bits with a range check.
 */
#include "patchfeature/feature/turnable_feature.h"

// Grid lines are mirrored, not pixels, so nothing is taken off the size: 0 goes to the full width.
// In a 24x20 patch, clockwise takes (3, 5) to (20 - 5, 3) = (15, 3).
auto qpf_TurnableFeature::transformed(const GridPoint& point, Transform how) const -> GridPoint {
  const int64_t fromRight = patchSize.width - point.x;
  const int64_t fromBottom = patchSize.height - point.y;
  switch (how) {
    case Transform::clockwise:
      return {fromBottom, point.x};
    case Transform::counterClockwise:
      return {point.y, fromRight};
    case Transform::leftRight:
      return {fromRight, point.y};
    case Transform::topBottom:
      return {point.x, fromBottom};
  }
  krt_fatal();
}

qpf_Size qpf_TurnableFeature::transformedSize(Transform how) const {
  const bool turned = how == Transform::clockwise || how == Transform::counterClockwise;
  return turned ? qpf_Size{patchSize.height, patchSize.width} : patchSize;
}

int16_t qpf_TurnableFeature::toWord(int64_t value) {
  krt_require(value >= -INT16_MAX && value <= INT16_MAX);
  return int16_t(value);
}
