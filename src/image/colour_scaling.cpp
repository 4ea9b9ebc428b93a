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
  const __m256i order = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(0, 1, 2, 6, 7, 8, 12, 13, 14, -1, -1, -1, -1, -1, -1, -1));
  int32_t i = 0;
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

// The low and the high eight bytes as floats.
[[gnu::target("avx2"), gnu::always_inline]] static inline void toFloats(__m128i bytes, __m256& low,
                                                                        __m256& high) {
  low = _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(bytes));
  high = _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(_mm_srli_si128(bytes, 8)));
}

// Four new columns lie within eight old ones, since a step is shorter than 2.
[[gnu::target("avx2")]] static int32_t mixColumnsWide(const kbs_UV* row, int32_t rowWidth,
                                                      const kim_AxisTable& columns,
                                                      kim_Channels<kbs_UV>* out) {
  const int32_t* first = columns.first.data();
  const __m128i pairToBytes = _mm_setr_epi8(0, 0, 2, 2, 4, 4, 6, 6, 1, 1, 3, 3, 5, 5, 7, 7);
  const __m128i uAndV = _mm_set1_epi16(0x100);
  const __m256i twice = _mm256_setr_epi32(0, 0, 1, 1, 2, 2, 3, 3);
  const int32_t count = columns.first.size();
  int32_t i = 0;
  for (; i + 4 <= count && first[i] + 8 <= rowWidth; i += 4) {
    const uint16_t* pairs = columns.groupPairs.data() + i;  // from the first of eight on
    const __m128i places = _mm_sub_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pairs)),
                                        _mm_set1_epi8(char(pairs[0])));
    const __m128i doubled = _mm_shuffle_epi8(_mm_add_epi8(places, places), pairToBytes);
    const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + first[i]));
    __m256 left, right;
    toFloats(_mm_shuffle_epi8(pixels, _mm_add_epi8(doubled, uAndV)), left, right);
    const __m256 weight = _mm256_permutevar8x32_ps(
        _mm256_castps128_ps256(_mm_loadu_ps(columns.secondWeight.data() + i)), twice);
    _mm256_storeu_ps(out[i].value,
                     _mm256_add_ps(_mm256_mul_ps(left, _mm256_sub_ps(_mm256_set1_ps(1), weight)),
                                   _mm256_mul_ps(right, weight)));
  }
  return i;
}

// Two new columns a step, the second of which may write beyond itself.
[[gnu::target("avx2")]] static int32_t mixColumnsWide(const kbs_RGB* row, int32_t rowWidth,
                                                      const kim_AxisTable& columns,
                                                      kim_Channels<kbs_RGB>* out) {
  const int32_t* first = columns.first.data();
  const __m128i order = _mm_setr_epi8(0, 1, 2, 8, 9, 10, -1, -1, 3, 4, 5, 11, 12, 13, -1, -1);
  const __m256i thrice = _mm256_setr_epi32(0, 0, 0, 1, 1, 1, 1, 1);
  const int32_t count = columns.first.size();
  int32_t i = 0;
  for (; i + 3 <= count && first[i + 1] + 3 <= rowWidth; i += 2) {
    const __m128i pixels =
        _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + first[i])),
                           _mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + first[i + 1])));
    __m256 left, right;
    toFloats(_mm_shuffle_epi8(pixels, order), left, right);
    const __m128i weights =
        _mm_loadl_epi64(reinterpret_cast<const __m128i*>(columns.secondWeight.data() + i));
    const __m256 weight =
        _mm256_permutevar8x32_ps(_mm256_castsi256_ps(_mm256_castsi128_si256(weights)), thrice);
    const __m256i sum = _mm256_add_epi32(
        _mm256_cvttps_epi32(_mm256_mul_ps(left, _mm256_sub_ps(_mm256_set1_ps(1), weight))),
        _mm256_cvttps_epi32(_mm256_mul_ps(right, weight)));
    _mm256_storeu_ps(out[i].value, _mm256_cvtepi32_ps(sum));
  }
  return i;
}
#else
static bool hasAvx2() { return false; }
template <class Pixel>
static int32_t mixColumnsWide(const Pixel*, int32_t, const kim_AxisTable&, kim_Channels<Pixel>*) {
  return 0;
}
static int32_t halve3Wide(const uint8_t*, uint8_t*, int32_t) { return 0; }
#endif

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
static void halve3(const uint8_t* in, uint8_t* out, int32_t count) {
  const int32_t done = hasAvx2() ? halve3Wide(in, out, count) : 0;
  halve<3>(in + 6 * int64_t(done), out + 3 * int64_t(done), count - done);
}

template <class Rules, class Pixel>
void kim_ColourScaling<Rules, Pixel>::halveColumns(const Pixel* in, Pixel* out, int32_t count) {
  (channels == 2 ? halve2 : halve3)(bytes(in), bytes(out), count);
}

template <class Rules, class Pixel>
void kim_ColourScaling<Rules, Pixel>::mixColumns(const Pixel* row, int32_t rowWidth,
                                                 const kim_AxisTable& columns, Mixed* out) {
  const bool wide = hasAvx2() && columns.next == 1;
  const int32_t done = wide ? mixColumnsWide(row, rowWidth, columns, out) : 0;
  kim_ColourScaling::mixColumnsFrom(done, row, columns, out);
}

template struct kim_ColourScaling<kim_RGBScaling, kbs_RGB>;
template struct kim_ColourScaling<kim_UVScaling, kbs_UV>;
