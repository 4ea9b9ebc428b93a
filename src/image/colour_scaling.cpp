/*
 * Halves rows of colour pixels in width: each result is the mean of two neighbours, taken per
 * channel, with halves rounded up. Three-channel rows go through AVX2 code first where the
 * processor has it, and the plain loop finishes what that leaves. Two-channel rows use the plain
 * loop alone. Both paths round alike, so the bytes do not depend on the processor.
 */
#include "image/colour_scaling.h"

#include "kernel/runtime/wide.h"

#if defined(__x86_64__) || defined(__i386__)
#include <immintrin.h>

static bool hasAvx2() { return __builtin_cpu_supports("avx2"); }

[[gnu::target("avx2"), gnu::always_inline]] static inline __m256i loadTwo(const uint8_t* low,
                                                                          const uint8_t* high) {
  return _mm256_inserti128_si256(
      _mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(low))),
      _mm_loadu_si128(reinterpret_cast<const __m128i*>(high)), 1);
}

// Six pixels a step: the picture is averaged with itself, moved by a pixel, and every second result
// taken. Reading goes up to 1 byte beyond them, writing up to 7.
[[gnu::target("avx2")]] static int32_t halve3Wide(const uint8_t* in, uint8_t* out, int32_t count) {
  // Picks means 0, 2 and 4 of each half, at bytes 0, 6 and 12. Means 1 and 3 mix pixels of
  // different pairs. The -1 entries give zeros.
  const __m256i order = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(0, 1, 2, 6, 7, 8, 12, 13, 14, -1, -1, -1, -1, -1, -1, -1));
  int32_t i = 0;
  // A step writes 25 bytes from its first output pixel on. Nine pixels have room for 27, eight
  // only for 24. The zeros behind the sixth pixel are overwritten by the next step or by the plain
  // loop.
  for (; i + 9 <= count; i += 6) {
    const uint8_t* at = in + 6 * int64_t(i);
    const __m256i means =
        _mm256_shuffle_epi8(_mm256_avg_epu8(loadTwo(at, at + 18), loadTwo(at + 3, at + 21)), order);
    uint8_t* to = out + 3 * int64_t(i);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm256_castsi256_si128(means));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to + 9), _mm256_extracti128_si256(means, 1));
  }
  return i;
}
#else
static bool hasAvx2() { return false; }
static int32_t halve3Wide(const uint8_t*, uint8_t*, int32_t) { return 0; }
#endif

template <int channels>
[[gnu::always_inline]] static inline void halve(const uint8_t* __restrict in,
                                                uint8_t* __restrict out, int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    for (int c = 0; c < channels; ++c) {
      const int64_t at = int64_t(2 * channels) * i + c;
      // 10 and 13 give 24 >> 1 = 12, as in _mm256_avg_epu8.
      out[int64_t(channels) * i + c] = uint8_t((in[at] + in[at + channels] + 1) >> 1);
    }
}
KRT_WIDE static void halve2(const uint8_t* in, uint8_t* out, int32_t count) {
  halve<2>(in, out, count);
}
static void halve3(const uint8_t* in, uint8_t* out, int32_t count) {
  // Of 20 pixels the wide code does 12 and leaves 8.
  const int32_t done = hasAvx2() ? halve3Wide(in, out, count) : 0;
  halve<3>(in + 6 * int64_t(done), out + 3 * int64_t(done), count - done);
}

template <class Rules, class Pixel>
void kim_ColourScaling<Rules, Pixel>::halveColumns(const Pixel* in, Pixel* out, int32_t count) {
  (channels == 2 ? halve2 : halve3)(bytes(in), bytes(out), count);
}

template struct kim_ColourScaling<kim_RGBScaling, kbs_RGB>;
template struct kim_ColourScaling<kim_UVScaling, kbs_UV>;
