// Evens out noise before a scan, with the taps (-1, 2, 6, 2, -1) / 8 along rows and then columns.
#pragma once

#include <cstdint>

// The two outermost pixels repeat the third; a direction shorter than 5 pixels stays unfiltered.
// Source and destination are different buffers with the same stride.
void qbf_preFilter(const uint8_t* source, int32_t width, int32_t height, int32_t stride,
                   uint8_t* destination);
