/*
 * Converts between angles in degrees and matrices, for either order of tilt and pan. Matrices are
 * built in scaledRotation, in double, and rounded to float at the end. The way back applies atan2
 * to pairs of elements, where a positive common scale cancels, so the scale is found separately
 * from the determinant. Both directions must be given the same order.
 */
#include "detector/rotation.h"

#include <cmath>
#include <numbers>

#include "kernel/runtime/fatal.h"

namespace {

using std::numbers::pi;

// Bounds m22 itself and also sums of two squares, where it corresponds to a length of 1e-5.
constexpr double epsilon = 1e-10;

kts_Float3DVec inDegrees(double tilt, double pan, double roll) {
  return {float(tilt * 180 / pi), float(pan * 180 / pi), float(roll * 180 / pi)};
}

double quarter(bool positive) { return positive ? pi / 2 : -pi / 2; }

kts_Float3DMat scaledRotation(const kts_Float3DVec& angles, double scale, int32_t order) {
  krt_require(order == qde_TILT_FIRST || order == qde_PAN_FIRST);
  double t = angles.x * pi / 180;
  double p = angles.y * pi / 180;
  const double r = angles.z * pi / 180;
  // Just beside the poles the angles can be found again.
  if (std::cos(t) < 0.0001) t *= 0.9999;
  // Around 90 degrees this moves the pan away from the pole on its own side: 89.999 becomes about
  // 89.99, and 90.001 about 90.01.
  if (std::fabs(std::cos(p)) < 0.0001) p *= std::cos(p) < 0 ? 1.0001 : 0.9999;

  const double ct = std::cos(t), st = std::sin(t);
  const double cp = std::cos(p), sp = std::sin(p);
  const double cr = std::cos(r), sr = std::sin(r);
  const auto matrix = [&](auto... elements) { return kts_Float3DMat(float(scale * elements)...); };
  return order == qde_TILT_FIRST
             ? matrix(cp * cr, st * sp * cr - ct * sr, -ct * sp * cr - st * sr,  //
                      cp * sr, ct * cr + st * sp * sr, st * cr - ct * sp * sr,   //
                      sp, -st * cp, ct * cp)
             : matrix(cp * cr - sp * sr * st, -sr * ct, -cr * sp - sr * st * cp,  //
                      cr * st * sp + sr * cp, ct * cr, cr * st * cp - sr * sp,    //
                      ct * sp, -st, ct * cp);
}

}  // namespace

kts_Float3DMat qde_rotationFromAngles(const kts_Float3DVec& angles, int32_t order) {
  return scaledRotation(angles, 1, order);
}

kts_Float3DVec qde_anglesFromRotation(const kts_Float3DMat& matrix, int32_t order) {
  krt_require(order == qde_TILT_FIRST || order == qde_PAN_FIRST);
  const double m00 = matrix.m00, m01 = matrix.m01, m10 = matrix.m10, m11 = matrix.m11;
  const double m20 = matrix.m20, m21 = matrix.m21, m22 = matrix.m22;
  const bool upright = std::fabs(m22) > epsilon;
  if (order == qde_TILT_FIRST) {
    const double length = std::sqrt(m21 * m21 + m22 * m22);
    if (upright) {
      // The sign makes the second argument for the tilt positive, which keeps the tilt within 90
      // degrees and leaves the full circle to the pan. A pure pan of 180 has m00 = m22 = -1 and so
      // gives tilt 0, pan 180 and roll 0.
      const double s = m22 > 0 ? 1 : -1;
      return inDegrees(std::atan2(-s * m21, s * m22), std::atan2(m20, s * length),
                       std::atan2(s * m10, s * m00));
    }
    if (m21 * m21 + m22 * m22 > epsilon)
      return inDegrees(quarter(m21 < 0), std::atan2(m20, length), std::atan2(m10, m00));
    // The cosine of the pan is near 0 here, which clears m00 and m10. With the tilt taken as 0,
    // m01 and m11 are -sin and cos of the roll.
    return inDegrees(0, quarter(m20 > 0), std::atan2(-m01, m11));
  }
  const double length = std::sqrt(m20 * m20 + m22 * m22);
  const double tilt = std::atan2(-m21, length);
  if (upright) return inDegrees(tilt, std::atan2(m20, m22), std::atan2(-m01, m11));
  if (m20 * m20 + m22 * m22 > epsilon)
    return inDegrees(tilt, quarter(m20 > 0), std::atan2(-m01, m11));
  return inDegrees(quarter(m21 < 0), 0, std::atan2(m10, m00));
}

kts_Float3DMat qde_scaledRotationFromParams(const kts_FloatVec& params, int32_t order) {
  krt_require(params.size() >= 4);
  return scaledRotation({params[0], params[1], params[2]}, params[3], order);
}

kts_FloatVec qde_paramsFromScaledRotation(const kts_Float3DMat& matrix, int32_t order) {
  kts_FloatVec params = qde_toFloatVec(qde_anglesFromRotation(matrix, order));
  // A rotation scaled by s has the determinant s cubed, so 8 gives the scale 2.
  params.append(float(std::pow(double(matrix.det()), 1.0 / 3)));
  return params;
}

kts_FloatVec qde_toFloatVec(const kts_Float3DVec& vector) {
  kts_FloatVec values(3);
  values[0] = vector.x;
  values[1] = vector.y;
  values[2] = vector.z;
  return values;
}
