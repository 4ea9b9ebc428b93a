// The mean of 2 x 2 pixels, for bytes of one, two or three channels.
#pragma once

#include "kernel/basic/colour.h"

// Reduces the rows `a` and `b`, of 2 * count pixels each, to `count` means. `rounding` is added to
// each sum before the division by 4: 2 rounds to nearest, 0 truncates.
void kim_meanOfBlocks(const uint8_t* a, const uint8_t* b, uint8_t* out, int32_t count,
                      int32_t rounding);
void kim_meanOfBlocks(const kbs_UV* a, const kbs_UV* b, kbs_UV* out, int32_t count,
                      int32_t rounding);
void kim_meanOfBlocks(const kbs_RGB* a, const kbs_RGB* b, kbs_RGB* out, int32_t count,
                      int32_t rounding);
