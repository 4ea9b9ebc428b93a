// The wide versions work with 16-bit factors, which hold no more than 0.5 of the formulas'
// 65536ths. Larger ones are taken apart: whole parts are added to the result without rounding, and
// the factor of green, the middle one, is shared out over two products. So nothing is lost, and the
// sums are those of the formulas.
#include "image/colour_convert.h"

#include "image/yuv.h"

#if defined(__x86_64__) || defined(__i386__)
#include <immintrin.h>

namespace {

bool hasAvx2() { return __builtin_cpu_supports("avx2"); }

__m128i load(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
void store(void* to, __m128i value) { _mm_storeu_si128(static_cast<__m128i*>(to), value); }

// Two factors for the halves of each 32-bit word.
[[gnu::target("avx2")]] inline __m256i factors(int32_t low, int32_t high) {
  return _mm256_set1_epi32(int32_t(uint32_t(low & 0xFFFF) | uint32_t(high) << 16));
}

// Sixteen pixels a step. Reading goes up to 4 bytes beyond them.
[[gnu::target("avx2")]] int32_t fromRGBWide(const kbs_RGB* in, uint8_t* grey, kbs_UV* pairs,
                                            int32_t count) {
  const __m256i redGreenOrder = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(0, -1, 1, -1, 3, -1, 4, -1, 6, -1, 7, -1, 9, -1, 10, -1));
  const __m256i greenBlueOrder = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(1, -1, 2, -1, 4, -1, 5, -1, 7, -1, 8, -1, 10, -1, 11, -1));
  const __m256i half = _mm256_set1_epi32(32768);
  const __m256i lowHalf = _mm256_set1_epi32(0xFFFF);
  struct Words {
    __m256i y, u, v;
  };
  // Four pixels from each address, as 32-bit words.
  const auto convert = [&](const kbs_RGB* a, const kbs_RGB* b) __attribute__((target("avx2"))) {
    const __m256i pixels = _mm256_inserti128_si256(_mm256_castsi128_si256(load(a)), load(b), 1);
    const __m256i redGreen = _mm256_shuffle_epi8(pixels, redGreenOrder);
    const __m256i greenBlue = _mm256_shuffle_epi8(pixels, greenBlueOrder);
    const auto sum = [&](__m256i first, __m256i second) __attribute__((target("avx2"))) {
      const __m256i products = _mm256_add_epi32(_mm256_madd_epi16(redGreen, first),
                                                _mm256_madd_epi16(greenBlue, second));
      return _mm256_srai_epi32(_mm256_add_epi32(products, half), 16);
    };
    return Words{sum(factors(19596, 19235), factors(19234, 7471)),
                 sum(factors(-9568, -18874), factors(0, 28443)),
                 _mm256_add_epi32(sum(factors(40436 - 65536, -16942), factors(-16941, -6554)),
                                  _mm256_and_si256(redGreen, lowHalf))};
  };
  const __m256i neutral = _mm256_set1_epi16(128);
  int32_t i = 0;
  for (; i + 18 <= count; i += 16) {
    const Words a = convert(in + i, in + i + 8);
    const Words b = convert(in + i + 4, in + i + 12);
    const __m256i y = _mm256_packs_epi32(a.y, b.y);
    const __m256i u = _mm256_add_epi16(_mm256_packs_epi32(a.u, b.u), neutral);
    const __m256i v = _mm256_add_epi16(_mm256_packs_epi32(a.v, b.v), neutral);
    const __m256i clampedV =
        _mm256_max_epi16(_mm256_min_epi16(v, _mm256_set1_epi16(255)), _mm256_setzero_si256());
    store(grey + i, _mm_packus_epi16(_mm256_castsi256_si128(y), _mm256_extracti128_si256(y, 1)));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(pairs + i),
                        _mm256_or_si256(u, _mm256_slli_epi16(clampedV, 8)));
  }
  return i;
}

// Where the bytes of three planes of 16 lie in 16 pixels: part, plane, byte.
struct Interleaving {
  constexpr Interleaving() {
    for (int part = 0; part < 3; ++part)
      for (int i = 0; i < 16; ++i) {
        const int byte = 16 * part + i;
        for (int plane = 0; plane < 3; ++plane)
          order[part][plane][i] = int8_t(byte % 3 == plane ? byte / 3 : -1);
      }
  }
  alignas(16) int8_t order[3][3][16] = {};
};
constexpr Interleaving interleaving;

[[gnu::target("avx2")]] int32_t toRGBWide(const uint8_t* grey, const kbs_UV* pairs, kbs_RGB* out,
                                          int32_t count) {
  const __m256i neutral = _mm256_set1_epi16(128);
  const __m256i half = _mm256_set1_epi32(32768);
  const __m256i greenFactors = factors(-25947, 65536 - 37899);
  const auto green = [&](__m256i uv) __attribute__((target("avx2"))) {
    return _mm256_srai_epi32(_mm256_add_epi32(_mm256_madd_epi16(uv, greenFactors), half), 16);
  };
  int32_t i = 0;
  for (; i + 16 <= count; i += 16) {
    const __m256i y = _mm256_cvtepu8_epi16(load(grey + i));
    const __m256i uv = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(pairs + i));
    const __m256i u = _mm256_sub_epi16(_mm256_and_si256(uv, _mm256_set1_epi16(255)), neutral);
    const __m256i v = _mm256_sub_epi16(_mm256_srli_epi16(uv, 8), neutral);
    // mulhrs rounds a product to 32768ths, so it takes half the factor.
    const __m256i r = _mm256_add_epi16(
        _mm256_add_epi16(y, v), _mm256_mulhrs_epi16(v, _mm256_set1_epi16((74442 - 65536) / 2)));
    const __m256i b =
        _mm256_add_epi16(_mm256_add_epi16(y, _mm256_add_epi16(u, u)),
                         _mm256_mulhrs_epi16(u, _mm256_set1_epi16((133770 - 2 * 65536) / 2)));
    const __m256i g = _mm256_add_epi16(
        _mm256_sub_epi16(y, v),
        _mm256_packs_epi32(green(_mm256_unpacklo_epi16(u, v)), green(_mm256_unpackhi_epi16(u, v))));
    const auto bytes = [](__m256i x) __attribute__((target("avx2"))) {
      return _mm_packus_epi16(_mm256_castsi256_si128(x), _mm256_extracti128_si256(x, 1));
    };
    const __m128i planes[3] = {bytes(r), bytes(g), bytes(b)};
    for (int part = 0; part < 3; ++part) {
      __m128i mixed = _mm_setzero_si128();
      for (int plane = 0; plane < 3; ++plane)
        mixed = _mm_or_si128(
            mixed, _mm_shuffle_epi8(planes[plane], load(interleaving.order[part][plane])));
      store(&out[i].r + 16 * part, mixed);
    }
  }
  return i;
}

}  // namespace
#else
static bool hasAvx2() { return false; }
static int32_t fromRGBWide(const kbs_RGB*, uint8_t*, kbs_UV*, int32_t) { return 0; }
static int32_t toRGBWide(const uint8_t*, const kbs_UV*, kbs_RGB*, int32_t) { return 0; }
#endif

void kim_fromRGB(const kbs_RGB* in, uint8_t* grey, kbs_UV* pairs, int32_t count) {
  for (int32_t i = hasAvx2() ? fromRGBWide(in, grey, pairs, count) : 0; i < count; ++i) {
    grey[i] = kim_grey(in[i]);
    pairs[i] = kim_chroma(in[i]);
  }
}

void kim_toRGB(const uint8_t* grey, const kbs_UV* pairs, kbs_RGB* out, int32_t count) {
  int32_t i = hasAvx2() ? toRGBWide(grey, pairs, out, count) : 0;
  if (i == count) return;
  kbs_UV pair = pairs[i];
  kim_ChromaShift shift(pair);
  for (; i < count; ++i) {
    if (pairs[i] != pair) {  // neighbours often share one
      pair = pairs[i];
      shift = kim_ChromaShift(pair);
    }
    out[i] = kim_colour(grey[i], shift);
  }
}
