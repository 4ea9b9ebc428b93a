// Angles of poses, in degrees.
#pragma once

#include <cmath>
#include <numbers>

#include "kernel/runtime/fatal.h"

inline float qde_radians(float degrees) { return float(degrees * std::numbers::pi / 180); }

// The same direction within [-180, 180]. NaN stays NaN; an infinite angle is fatal.
inline float qde_reduceAngle(float angle) {
  if (std::fabs(angle) > 1e6f) {  // Steps of 360 would take long here, and soon change nothing.
    krt_require(std::isfinite(angle));
    angle = std::fmod(angle, 360.0f);
  }
  while (angle > 180) angle -= 360;
  while (angle < -180) angle += 360;
  return angle;
}
