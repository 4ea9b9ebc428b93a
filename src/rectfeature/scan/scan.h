// Scans of a rectangle feature over all positions and scales of an integral image.
//
// A window is (x, y, scale) with its top-left corner. The result is every window that scored above
// 0 or, when there is none, the one best window. Only a feature with fewer than two reference
// points gives no window at all.
#pragma once

#include "kernel/basic/float_arr.h"
#include "rectfeature/feature/feature.h"
#include "rectfeature/feature/scan_param.h"
#include "tensor/float3d_arrs.h"

// The sizes and the grid come from `param`; the feature's own parameters say which scales there
// are, and it is fatal when they would never grow. Sizes between two scales get the upper one. An
// overlap threshold below 1 suppresses weaker windows (suppression.h). The dense search tries every
// corner around the best window when nothing was found. Returns the number of windows.
int32_t krf_scan(const kim_IntImage& integral, const krf_ScanFeature& feature,
                 const krf_ScanParam& param, kts_Float3DVecArr& windows, kbs_FloatArr& scores,
                 float overlapThreshold, bool denseSearch);

// The same once for each mirror mode. `windowModes` tells in which one each window was found.
int32_t krf_scanMirrored(const kim_IntImage& integral, const krf_ScanFeature& feature,
                         const krf_ScanParam& param, const kbs_IntArr& mirrorModes,
                         kts_Float3DVecArr& windows, kbs_FloatArr& scores, kbs_IntArr& windowModes,
                         float overlapThreshold, bool denseSearch);

// Between a window's corner and its centre. The patch size is halved as an integer.
kts_Float3DVec krf_windowCentre(const kts_Float3DVec& corner, int32_t patchWidth,
                                int32_t patchHeight);
kts_Float3DVec krf_windowCorner(const kts_Float3DVec& centre, int32_t patchWidth,
                                int32_t patchHeight);
