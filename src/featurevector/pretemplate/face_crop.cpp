/*
 * Places and sizes the crop of a face: around() builds the map from image to crop, and cut() warps
 * the image through it at the rounded size.
 */
#include "featurevector/pretemplate/face_crop.h"

#include "detector/angles.h"
#include "detector/rotation.h"
#include "image/preprocess/warp.h"
#include "kernel/runtime/convert.h"

static int32_t cropSide(float length) { return kim_faceSide(krt_roundToInt32(length)); }

qpt_FaceCrop qpt_FaceCrop::around(const kts_Float3DVec& centre, float scale,
                                  const kts_Float2DVec& size) {
  // Also rejects NaN, infinity and subnormal values, whose reciprocal could overflow.
  krt_require(std::isnormal(scale));  // Landmarks that lie in one point give no scale.
  const kts_Float3DMat matrix = kts_Float3DMat::diagonal(1 / scale);
  // The offset brings the centre to the middle of the crop. With centre (100, 50, 0), scale 2 and
  // size 40 x 40 it is (-30, -5, 0).
  return {{kts_Float3DVec(size.x / 2, size.y / 2, 0) - matrix.map(centre), matrix}, size};
}

int32_t qpt_FaceCrop::width() const { return cropSide(size.x); }

int32_t qpt_FaceCrop::height() const { return cropSide(size.y); }

void qpt_FaceCrop::cut(const kim_ByteImage& source, kim_ByteImage& out) const {
  kim_warp(out, source, map.float2DAlt(), width(), height(), qpt_SAMPLING_DISTANCE, true);
}

kts_Float2DVec qpt_rolledSize(const kts_Float3DMat& pose, float boxWidth, float boxHeight) {
  const double roll = qde_radians(qde_anglesFromRotation(pose, qde_PAN_FIRST).z);
  const auto cosSquared = float(std::cos(roll) * std::cos(roll));
  const auto sinSquared = float(std::sin(roll) * std::sin(roll));
  // The squares add up to 1, so each side is a blend of both: 100 x 200 stays so without roll,
  // becomes 150 x 150 at 45 degrees and 200 x 100 at 90.
  return {boxWidth * cosSquared + sinSquared * boxHeight,
          boxWidth * sinSquared + cosSquared * boxHeight};
}
