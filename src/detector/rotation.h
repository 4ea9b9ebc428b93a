// Head poses as angles and as matrices. A pose is (tilt, pan, roll) in degrees; the order, 0 or 1,
// tells which of the turns comes first.
#pragma once

#include "tensor/float3d_mat.h"

kts_Float3DMat qde_rotationFromAngles(const kts_Float3DVec& angles, int32_t order);
// The reverse. A matrix that turns the face by 90 degrees has several answers, of which this gives
// the one without pan, or without tilt.
kts_Float3DVec qde_anglesFromRotation(const kts_Float3DMat& matrix, int32_t order);
