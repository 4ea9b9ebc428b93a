// Resampling of luminance and chrominance into pixels of three bytes, in integers: positions have
// 16 fraction bits, weights 8.
#pragma once

#include <cstdint>

class kbs_IntArr;
class kim_SegmLCByteImage;
class kts_IntRect;

// Where the new pixels go. Neither side is 0.
struct qcf_ChannelBlock {
  uint8_t* pixels;
  int64_t rowBytes;
  int32_t width;
  int32_t height;
};

// Fills the block from a rectangle that lies inside the source and is not empty. A new pixel is
// `factor` source pixels wide: up to 1 it is interpolated, above that it is the mean of its area.
void qcf_resampleChannels(const kim_SegmLCByteImage& source, const kts_IntRect& rect, float factor,
                          const qcf_ChannelBlock& target, kbs_IntArr& work);
