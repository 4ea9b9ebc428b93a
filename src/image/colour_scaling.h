// The rules by which colours are scaled: those of grey images, for each channel.
#pragma once

#include "image/byte_rows.h"

// A pixel between two columns.
template <class Pixel>
struct kim_Channels {
  float value[sizeof(Pixel)];
};

template <class Rules, class Pixel>
struct kim_ColourScaling : kim_ScalingRules<Rules, Pixel, kim_Channels<Pixel>> {
  using Mixed = kim_Channels<Pixel>;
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
  static Pixel finish(const Mixed& a, const Mixed& b, float weightA, float weightB) {
    Pixel pixel;
    for (int32_t c = 0; c < channels; ++c)
      bytes(&pixel)[c] = kim_ByteScaling::finish(a.value[c], b.value[c], weightA, weightB);
    return pixel;
  }
  static Mixed mix(const Pixel& a, const Pixel& b, float weightA, float weightB) {
    Mixed mixed;
    for (int32_t c = 0; c < channels; ++c)
      mixed.value[c] = Rules::mixChannel(bytes(&a)[c], bytes(&b)[c], weightA, weightB);
    return mixed;
  }
  static void halveColumns(const Pixel* in, Pixel* out, int32_t count);
  static void mixColumns(const Pixel* row, int32_t rowWidth, const kim_AxisTable& columns,
                         Mixed* out);
  static void halveRows(const Pixel* a, const Pixel* b, Pixel* out, int32_t count) {
    kim_ByteScaling::halveRows(bytes(a), bytes(b), bytes(out), channels * count);
  }
  static void mixRows(const Mixed* a, const Mixed* b, float weightA, float weightB, Pixel* out,
                      int32_t count) {
    kim_ByteScaling::mixRows(a->value, b->value, weightA, weightB, bytes(out), channels * count);
  }
};

// RGB cuts each of the two products between columns, chroma only their mean.
struct kim_RGBScaling : kim_ColourScaling<kim_RGBScaling, kbs_RGB> {
  static float mixChannel(uint8_t a, uint8_t b, float weightA, float weightB) {
    return float(int32_t(float(a) * weightA) + int32_t(float(b) * weightB));
  }
};
struct kim_UVScaling : kim_ColourScaling<kim_UVScaling, kbs_UV> {
  static float mixChannel(uint8_t a, uint8_t b, float weightA, float weightB) {
    return float(a) * weightA + float(b) * weightB;
  }
};

extern template struct kim_ColourScaling<kim_RGBScaling, kbs_RGB>;
extern template struct kim_ColourScaling<kim_UVScaling, kbs_UV>;
