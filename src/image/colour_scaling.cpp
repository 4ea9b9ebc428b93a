#include "image/colour_scaling.h"

#include "kernel/runtime/wide.h"

template <int channels>
[[gnu::always_inline]] static inline void halve(const uint8_t* __restrict in,
                                                uint8_t* __restrict out, int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    for (int c = 0; c < channels; ++c) {
      const int64_t at = int64_t(2 * channels) * i + c;
      out[int64_t(channels) * i + c] = uint8_t((in[at] + in[at + channels] + 1) >> 1);
    }
}
KRT_WIDE static void halve2(const uint8_t* in, uint8_t* out, int32_t count) {
  halve<2>(in, out, count);
}
KRT_WIDE static void halve3(const uint8_t* in, uint8_t* out, int32_t count) {
  halve<3>(in, out, count);
}

template <class Rules, class Pixel>
void kim_ColourScaling<Rules, Pixel>::halveColumns(const Pixel* in, Pixel* out, int32_t count) {
  (channels == 2 ? halve2 : halve3)(bytes(in), bytes(out), count);
}

template struct kim_ColourScaling<kim_RGBScaling, kbs_RGB>;
template struct kim_ColourScaling<kim_UVScaling, kbs_UV>;
