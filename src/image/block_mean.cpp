/*
 * Averages squares of 2 x 2 pixels from two rows, channel by channel. The overloads view their
 * pixels as plain bytes and share one loop, whose channel count is fixed at compile time.
 */
#include "image/block_mean.h"

#include "kernel/runtime/wide.h"

template <class Pixel>
static const uint8_t* bytes(const Pixel* pixels) {
  return reinterpret_cast<const uint8_t*>(pixels);
}
template <class Pixel>
static uint8_t* bytes(Pixel* pixels) {
  return reinterpret_cast<uint8_t*>(pixels);
}

template <int channels>
KRT_INLINE static void means(const uint8_t* __restrict a, const uint8_t* __restrict b,
                             uint8_t* __restrict out, int32_t count, int32_t rounding) {
  const uint16_t more = uint16_t(rounding);
  for (int32_t i = 0; i < count; ++i)
    for (int c = 0; c < channels; ++c) {
      // Pixel 2 * i starts at byte 2 * channels * i, and its right neighbour lies `channels` bytes
      // further: for RGB, i = 1 and c = 2 give bytes 8 and 11.
      const int64_t at = int64_t(2 * channels) * i + c;
      // With a rounding of 2 the sum is at most 4 * 255 + 2 = 1022, so 16 bits hold it and the
      // quotient fits a byte.
      const uint16_t sum = uint16_t(a[at] + a[at + channels] + b[at] + b[at + channels] + more);
      out[int64_t(channels) * i + c] = uint8_t(sum >> 2);
    }
}

void kim_meanOfBlocks(const uint8_t* a, const uint8_t* b, uint8_t* out, int32_t count,
                      int32_t rounding) {
  krt_wide([=] { means<1>(a, b, out, count, rounding); });
}
void kim_meanOfBlocks(const kbs_UV* a, const kbs_UV* b, kbs_UV* out, int32_t count,
                      int32_t rounding) {
  krt_wide([=] { means<2>(bytes(a), bytes(b), bytes(out), count, rounding); });
}
void kim_meanOfBlocks(const kbs_RGB* a, const kbs_RGB* b, kbs_RGB* out, int32_t count,
                      int32_t rounding) {
  krt_wide<krt_SSSE3, krt_AVX2>([=] { means<3>(bytes(a), bytes(b), bytes(out), count, rounding); });
}
