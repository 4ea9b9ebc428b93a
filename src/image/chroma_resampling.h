// Half and double resolution for the two planes of a colour image.
#pragma once

#include <cstdint>

class kim_ByteImage;
class kim_UVByteImage;

enum kim_ResamplingKind : int32_t {
  kim_BLOCK_RESAMPLING = 1,   // the mean of 2 x 2 pixels; doubling repeats them
  kim_LINEAR_RESAMPLING = 2,  // weights 1 2 1 about every second pixel; doubling interpolates
};

// The target gets half the size, rounded up. It may be the source in the linear kind only.
void kim_halveLuminance(const kim_ByteImage& source, kim_ByteImage& target,
                        kim_ResamplingKind kind);
void kim_halveChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                          kim_ResamplingKind kind);
void kim_doubleChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                           kim_ResamplingKind kind);
