// The loops over rows of bytes in which scaling spends its time. Each gives the same bits as the
// plain loop of kim_ScalingRules, on every processor.
#pragma once

#include "image/resample.h"

// Rows of grey have 1 channel, those of chroma 2, those of RGB 3. `out` gets `count` pixels.
template <int32_t channels>
void kim_halveByteColumns(const uint8_t* in, uint8_t* out, int32_t count);

// Interpolates one row horizontally. `out` must be padded to whole cache lines (kim_LineArr).
template <int32_t channels>
void kim_mixByteColumns(const uint8_t* row, int32_t rowBytes, const kim_AxisTable& columns,
                        float* out);

struct kim_ByteScaling : kim_ScalingRules<kim_ByteScaling, uint8_t> {
  static uint8_t half(uint8_t a, uint8_t b) { return uint8_t((a + b + 1) >> 1); }
  static uint8_t finish(float a, float b, float weightA, float weightB) {
    return uint8_t(int32_t(a * weightA + b * weightB));
  }

  static void halveColumns(const uint8_t* in, uint8_t* out, int32_t count) {
    kim_halveByteColumns<1>(in, out, count);
  }
  static void mixColumns(const uint8_t* row, int32_t rowWidth, const kim_AxisTable& columns,
                         float* out) {
    kim_mixByteColumns<1>(row, rowWidth, columns, out);
  }
  static void mixRows(const float* a, const float* b, float weightA, float weightB, uint8_t* out,
                      int32_t count);
};
