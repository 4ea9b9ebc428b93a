// Small patches of fixed size, cut out of a picture through an affine map: what detectors, landmark
// search, templates and tracking look at.
//
// The map leads from the picture's coordinates to those of the patch. Outside the picture its
// border pixels are repeated. A patch of an empty picture, or through a singular map, is black.
//
// When neighbouring pixels of the patch lie farther apart in the picture than the sampling
// distance, the picture is averaged down first; 0 switches that off. Pass the same work array to
// successive calls to save allocations. Target and source may be the same image.
#pragma once

#include "kernel/basic/number_arrs.h"

class kim_ByteImage;
class kim_UVByteImage;
class kts_Float2DAlt;

void kim_warp(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
              int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance,
              bool bilinear);
void kim_warp(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
              int32_t width, int32_t height, float samplingDistance, bool bilinear);
void kim_warpBilinear(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
                      int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance);
void kim_warpNearest(kim_ByteImage& target, const kim_ByteImage& source, const kts_Float2DAlt& map,
                     int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance);

// The colour of a picture; only bilinear, anything else is fatal.
void kim_warpUV(kim_UVByteImage& target, const kim_UVByteImage& source, const kts_Float2DAlt& map,
                int32_t width, int32_t height, kbs_ByteArr& work, float samplingDistance,
                bool bilinear);
void kim_warpUV(kim_UVByteImage& target, const kim_UVByteImage& source, const kts_Float2DAlt& map,
                int32_t width, int32_t height, float samplingDistance, bool bilinear);
void kim_warpUVBilinear(kim_UVByteImage& target, const kim_UVByteImage& source,
                        const kts_Float2DAlt& map, int32_t width, int32_t height, kbs_ByteArr& work,
                        float samplingDistance);
