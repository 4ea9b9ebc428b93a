// Rows of pixels from RGB to luminance and chrominance and back, with the formulas of yuv.h. Each
// gives the same bytes on every processor.
#pragma once

#include "kernel/basic/colour.h"

void kim_fromRGB(const kbs_RGB* in, uint8_t* grey, kbs_UV* pairs, int32_t count);
void kim_toRGB(const uint8_t* grey, const kbs_UV* pairs, kbs_RGB* out, int32_t count);
