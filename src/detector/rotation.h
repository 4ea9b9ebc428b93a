// Head poses as angles and as matrices. A pose is (tilt, pan, roll) in degrees. Tilt is the pitch,
// about the x axis, and pan is the yaw, about the y axis.
#pragma once

#include "tensor/float3d_mat.h"
#include "tensor/float_vec.h"

// Which turn comes first; the roll always comes last. Any other order is fatal.
constexpr int32_t qde_TILT_FIRST = 0;
constexpr int32_t qde_PAN_FIRST = 1;

kts_Float3DMat qde_rotationFromAngles(const kts_Float3DVec& angles, int32_t order);
// The reverse. A matrix that turns the face by 90 degrees has several answers, of which this gives
// the one without pan, or without tilt.
kts_Float3DVec qde_anglesFromRotation(const kts_Float3DMat& matrix, int32_t order);

// The same with a fourth parameter, the scale. That of a mirroring matrix is NaN.
kts_Float3DMat qde_scaledRotationFromParams(const kts_FloatVec& params, int32_t order);
kts_FloatVec qde_paramsFromScaledRotation(const kts_Float3DMat& matrix, int32_t order);

kts_FloatVec qde_toFloatVec(const kts_Float3DVec& vector);
