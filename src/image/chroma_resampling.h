// Half and double resolution for the two planes of a colour image.
#pragma once

#include "kernel/basic/colour.h"

class kim_ByteImage;
class kim_UVByteImage;

enum kim_ResamplingKind : int32_t {
  kim_BLOCK_RESAMPLING = 1,   // the mean of 2 x 2 pixels; doubling repeats them
  kim_LINEAR_RESAMPLING = 2,  // weights 1 2 1 about every second pixel; doubling interpolates
};

// The target gets half the size, rounded up. Only linear resampling can work in place.
void kim_halveLuminance(const kim_ByteImage& source, kim_ByteImage& target,
                        kim_ResamplingKind kind);
void kim_halveChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                          kim_ResamplingKind kind);
void kim_doubleChrominance(const kim_UVByteImage& source, kim_UVByteImage& target,
                           kim_ResamplingKind kind);

// The log2 of the chroma subsampling along one side: the smallest n with (pairs << n) >= pixels.
// Fatal when there are pixels but no (u, v) pairs.
int32_t kim_sizeRatio(int64_t pairs, int64_t pixels);

// Reads a chroma plane upsampled by repetition: each (u, v) pair covers 2^ratio pixels in both
// directions. The offsets are in pixels. Beyond the plane its last column and row are repeated.
class kim_ChromaRows {
 public:
  kim_ChromaRows(const kim_UVByteImage& plane, int32_t width, int32_t ratio, int32_t offsetX,
                 int32_t offsetY);
  const kbs_UV* row(int32_t y);  // valid until the next call

 private:
  void repeat(const kbs_UV* in);

  const kim_UVByteImage& plane_;
  int32_t width_;
  int32_t ratio_;
  int32_t offsetX_;
  int32_t offsetY_;
  krt_TmplArr<kbs_UV> repeated_;
  int32_t repeatedRow_ = -1;
};
