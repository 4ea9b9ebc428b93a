// Removes the weaker of every two windows whose common area is more than the threshold times the
// smaller window's area. Of two equal scores the earlier one goes. The arrays are parallel, and
// what remains of them is in no particular order. All return the number of windows kept.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "tensor/float3d_arrs.h"

int32_t krf_suppressOverlaps(float threshold, int32_t patchWidth, int32_t patchHeight,
                             kts_Float3DVecArr& windows, kbs_FloatArr& scores);

// The third array is moved along with the windows.
int32_t krf_suppressOverlapsLabelled(float threshold, int32_t patchWidth, int32_t patchHeight,
                                     kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                                     kbs_IntArr& labels);
int32_t krf_suppressOverlapsPaired(float threshold, int32_t patchWidth, int32_t patchHeight,
                                   kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                                   kbs_FloatArr& values);
