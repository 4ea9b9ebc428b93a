// The best window of a feature near an expected place, at one scale.
#pragma once

#include "rectfeature/feature/feature.h"
#include "tensor/float3d_vec.h"

// Takes and returns the centre and the scale of a window. The range to either side and the step of
// the coarse grid are in pixels of the patch. A window has to score above -1: if none does, the
// result is the window in the image's corner, or the given one when its numbers fit no image.
// `bestScore` may be null.
kts_Float3DVec krf_localSearch(const kim_IntImage& integral, const krf_Feature& feature,
                               const kts_Float3DVec& centre, const kts_Float2DVec& range,
                               const kts_Float2DVec& step, float* bestScore);
