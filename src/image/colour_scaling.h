// The rules by which colours are scaled: those of grey images, for each channel.
#pragma once

#include "image/byte_rows.h"

// Treats a pixel as a run of bytes, so that the rules for grey bytes serve each channel. This
// needs a Pixel of one-byte channels without padding, since its size is taken as the number of
// channels. Callers count in pixels.
template <class Rules, class Pixel>
struct kim_ColourScaling : kim_ScalingRules<Rules, Pixel> {
  static constexpr int32_t channels = sizeof(Pixel);

  static const uint8_t* bytes(const Pixel* pixels) {
    return reinterpret_cast<const uint8_t*>(pixels);
  }
  static uint8_t* bytes(Pixel* pixels) { return reinterpret_cast<uint8_t*>(pixels); }

  static Pixel half(const Pixel& a, const Pixel& b) {
    Pixel mean;
    for (int32_t c = 0; c < channels; ++c)
      bytes(&mean)[c] = kim_ByteScaling::half(bytes(&a)[c], bytes(&b)[c]);
    return mean;
  }
  static void halveColumns(const Pixel* in, Pixel* out, int32_t count) {
    kim_halveByteColumns<channels>(bytes(in), bytes(out), count);
  }
  // Only the width is converted to bytes, 30 for 10 RGB pixels; the table is passed on as it is.
  static void mixColumns(const Pixel* row, int32_t rowWidth, const kim_AxisTable& columns,
                         float* out) {
    kim_mixByteColumns<channels>(bytes(row), channels * rowWidth, columns, out);
  }
  static void halveRows(const Pixel* a, const Pixel* b, Pixel* out, int32_t count) {
    kim_ByteScaling::halveRows(bytes(a), bytes(b), bytes(out), channels * count);
  }
  // The input rows hold one float per channel, so 100 RGB pixels take 300 floats from each.
  static void mixRows(const float* a, const float* b, float weightA, float weightB, Pixel* out,
                      int32_t count) {
    kim_ByteScaling::mixRows(a, b, weightA, weightB, bytes(out), channels * count);
  }
};

struct kim_RGBScaling : kim_ColourScaling<kim_RGBScaling, kbs_RGB> {};
struct kim_UVScaling : kim_ColourScaling<kim_UVScaling, kbs_UV> {};
