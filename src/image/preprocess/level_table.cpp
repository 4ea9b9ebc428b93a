#include "image/preprocess/level_table.h"

#include "kernel/runtime/wide.h"

#if KRT_X86
#include <immintrin.h>
#endif

namespace {

// Each overload returns the number of pixels done. This one does none, since the scalar loop is
// faster than 128-bit vector code.
int64_t lookUpInLanes(krt_Lanes<krt_BASE_LEVEL>, const uint8_t*, const uint8_t*, uint8_t*,
                      int64_t) {
  return 0;
}

#if KRT_X86
// Looks up the low nibble in all sixteen 16-byte parts of the table, then selects by the high one.
KRT_FOR_AVX2 int64_t lookUpInLanes(krt_Lanes<krt_AVX2>, const uint8_t (&table)[256],
                                   const uint8_t* in, uint8_t* out, int64_t count) {
  if (count < 32) return 0;
  __m256i parts[16];
  for (int k = 0; k < 16; ++k)
    parts[k] = _mm256_broadcastsi128_si256(
        _mm_loadu_si128(reinterpret_cast<const __m128i*>(table + 16 * k)));
  int64_t i = 0;
  for (; i + 32 <= count; i += 32) {
    const __m256i levels = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(in + i));
    const __m256i low = _mm256_and_si256(levels, _mm256_set1_epi8(15));
    // A blend looks at the highest bit of each byte: bring bits 4 to 7 there, one after the other.
    const __m256i bits[4] = {_mm256_slli_epi16(levels, 3), _mm256_slli_epi16(levels, 2),
                             _mm256_slli_epi16(levels, 1), levels};
    __m256i found[16];
    for (int k = 0; k < 16; ++k) found[k] = _mm256_shuffle_epi8(parts[k], low);
    for (int bit = 0; bit < 4; ++bit)
      for (int k = 0; k < 8 >> bit; ++k)
        found[k] = _mm256_blendv_epi8(found[2 * k], found[2 * k + 1], bits[bit]);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(out + i), found[0]);
  }
  return i;
}

KRT_FOR_AVX512 int64_t lookUpInLanes(krt_Lanes<krt_AVX512>, const uint8_t (&table)[256],
                                     const uint8_t* in, uint8_t* out, int64_t count) {
  __m512i parts[4];
  for (int k = 0; k < 4; ++k) parts[k] = _mm512_loadu_si512(table + 64 * k);
  int64_t i = 0;
  for (; i + 64 <= count; i += 64) {
    const __m512i levels = _mm512_loadu_si512(in + i);
    const __m512i low = _mm512_permutex2var_epi8(parts[0], levels, parts[1]);
    const __m512i high = _mm512_permutex2var_epi8(parts[2], levels, parts[3]);
    _mm512_storeu_si512(out + i, _mm512_mask_blend_epi8(_mm512_movepi8_mask(levels), low, high));
  }
  return i + lookUpInLanes(krt_Lanes<krt_AVX2>(), table, in + i, out + i, count - i);
}
#endif

}  // namespace

void kim_lookUpLevels(const uint8_t (&table)[256], const uint8_t* in, uint8_t* out, int64_t count) {
  int64_t i = 0;
  // The input is aligned first, since loads that straddle cache lines would take twice as long.
  for (; i < count && reinterpret_cast<uintptr_t>(in + i) % 64 != 0; ++i) out[i] = table[in[i]];
  i += krt_wide<krt_AVX2, krt_AVX512>(
      [&](auto lanes) { return lookUpInLanes(lanes, table, in + i, out + i, count - i); });
  for (; i < count; ++i) out[i] = table[in[i]];
}
