// What the rectangle cascade in lanes needs beyond vector types.
#pragma once

#include "kernel/runtime/wide.h"

#if KRT_X86
#include <immintrin.h>
#endif

using qlf_Ints4 = krt_Vector<int32_t, 4>;
using qlf_Ints8 = krt_Vector<int32_t, 8>;

// Bit i is set where lane i of a comparison is true.
inline uint32_t qlf_laneBits(const qlf_Ints4& truth) {
#if KRT_X86
  return uint32_t(_mm_movemask_ps(__m128(truth)));
#else
  return uint32_t((truth[0] & 1) | (truth[1] & 2) | (truth[2] & 4) | (truth[3] & 8));
#endif
}

// The low 32 bits of values * weight * factors.
template <class L>
KRT_INLINE void qlf_multiplyTwice(L, typename L::Bits& values, uint32_t weight,
                                  const typename L::Bits& factors) {
#if KRT_X86
  if constexpr (L::level < krt_SSE42) {  // Only every other lane can be multiplied at a time.
    const __m128i weights = _mm_set1_epi32(int32_t(weight));
    const __m128i even = _mm_mul_epu32(_mm_mul_epu32(__m128i(values), weights), __m128i(factors));
    const __m128i odd = _mm_mul_epu32(_mm_mul_epu32(_mm_srli_epi64(__m128i(values), 32), weights),
                                      _mm_srli_epi64(__m128i(factors), 32));
    const __m128 products = _mm_shuffle_ps(__m128(even), __m128(odd), _MM_SHUFFLE(2, 0, 2, 0));
    values = typename L::Bits(_mm_shuffle_epi32(__m128i(products), _MM_SHUFFLE(3, 1, 2, 0)));
    return;
  }
#endif
  values = values * weight * factors;
}

// The top byte of each lane, which is 0 to 15, picks the lane's new value from the table.
inline void qlf_lookUpTopBytes(krt_Lanes<krt_BASE_LEVEL>, const int8_t* table, qlf_Ints4& lanes) {
  const auto entry = [&](int32_t lane) { return table[lanes[lane] >> 24]; };
  lanes = qlf_Ints4{entry(0), entry(1), entry(2), entry(3)};
}

#if KRT_X86
KRT_FOR_AVX2 inline uint32_t qlf_laneBits(const qlf_Ints8& truth) {
  return uint32_t(_mm256_movemask_ps(__m256(truth)));
}

template <krt_VectorLevel level>
KRT_FOR_SSSE3 inline void qlf_lookUpTopBytes(krt_Lanes<level>, const int8_t* table,
                                             qlf_Ints4& lanes) {
  lanes = qlf_Ints4(_mm_shuffle_epi8(_mm_loadu_si128((const __m128i*)table), __m128i(lanes))) >> 24;
}

KRT_FOR_AVX2 inline void qlf_lookUpTopBytes(krt_Lanes<krt_AVX2>, const int8_t* table,
                                            qlf_Ints8& lanes) {
  const __m256i tables = _mm256_broadcastsi128_si256(_mm_loadu_si128((const __m128i*)table));
  lanes = qlf_Ints8(_mm256_shuffle_epi8(tables, __m256i(lanes))) >> 24;
}
#endif
