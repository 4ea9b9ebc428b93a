// The operations of the row resampler that need intrinsics.
#pragma once

#include "kernel/runtime/wide.h"

#if KRT_X86
#include <immintrin.h>
#endif

using kim_Shorts8 = krt_Vector<int16_t, 8>;
using kim_Shorts16 = krt_Vector<int16_t, 16>;

// The upper 16 bits of the signed products.
inline void kim_multiplyHigh(const kim_Shorts8& a, const kim_Shorts8& b, kim_Shorts8& high) {
#if KRT_X86
  high = kim_Shorts8(_mm_mulhi_epi16(__m128i(a), __m128i(b)));
#else
  // The int16_t operands are promoted to int, where the product fits. The shift rounds down like
  // the instruction: -3 * 16384 gives -1, not 0.
  for (int32_t i = 0; i < 8; ++i) high[i] = int16_t((a[i] * b[i]) >> 16);
#endif
}

// Lane i gets the two neighbouring bytes that pairs[2i] and pairs[2i + 1] name, counted from
// row[sources[i / 8]].
inline void kim_pickPairs(krt_Lanes<krt_BASE_LEVEL>, const uint8_t* row, const int32_t* sources,
                          const uint8_t* pairs, kim_Shorts8& out) {
  // One 16-bit load fetches both bytes, so pairs[2i + 1] is not read and must be pairs[2i] + 1, as
  // blockAt sets it.
  const auto pair = [=](int32_t i) { return krt_load<int16_t>(row + sources[0] + pairs[2 * i]); };
  out = kim_Shorts8{pair(0), pair(1), pair(2), pair(3), pair(4), pair(5), pair(6), pair(7)};
}

#if KRT_X86
KRT_FOR_AVX2 inline void kim_multiplyHigh(const kim_Shorts16& a, const kim_Shorts16& b,
                                          kim_Shorts16& high) {
  high = kim_Shorts16(_mm256_mulhi_epi16(__m256i(a), __m256i(b)));
}

KRT_FOR_SSSE3 inline void kim_pickPairs(krt_Lanes<krt_SSSE3>, const uint8_t* row,
                                        const int32_t* sources, const uint8_t* pairs,
                                        kim_Shorts8& out) {
  // The load reads 16 bytes whatever the offsets are, so sources[0] + 15 must lie inside the row.
  // The offsets must be 0 to 15, since the shuffle looks no further.
  out = kim_Shorts8(_mm_shuffle_epi8(_mm_loadu_si128((const __m128i*)(row + sources[0])),
                                     _mm_loadu_si128((const __m128i*)pairs)));
}

KRT_FOR_AVX2 inline void kim_pickPairs(krt_Lanes<krt_AVX2>, const uint8_t* row,
                                       const int32_t* sources, const uint8_t* pairs,
                                       kim_Shorts16& out) {
  // The upper half is the first argument, so sources[1] serves lanes 8 to 15. The shuffle cannot
  // cross the 128-bit halves, which is why each half has its own source column and its offsets
  // count from there.
  const __m256i bytes =
      _mm256_loadu2_m128i((const __m128i*)(row + sources[1]), (const __m128i*)(row + sources[0]));
  out = kim_Shorts16(_mm256_shuffle_epi8(bytes, _mm256_loadu_si256((const __m256i*)pairs)));
}
#endif
