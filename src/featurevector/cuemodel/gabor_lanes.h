// What the Gabor response needs of the processor beyond the operators of vector types.
#pragma once

#include <utility>

#include "kernel/runtime/wide.h"

#if KRT_X86
#include <immintrin.h>

using qfv_Ints4 = krt_Lanes<krt_SSE42>::Ints;
using qfv_Ints8 = krt_Lanes<krt_AVX2>::Ints;

inline void qfv_loadPixelsX86(const uint8_t* pixels, qfv_Ints4& out) {
  const __m128i zero = _mm_setzero_si128();
  const __m128i bytes = _mm_cvtsi32_si128(krt_load<int32_t>(pixels));
  out = qfv_Ints4(_mm_unpacklo_epi16(_mm_unpacklo_epi8(bytes, zero), zero));
}
KRT_FOR_AVX2 inline void qfv_loadPixelsX86(const uint8_t* pixels, qfv_Ints8& out) {
  out = qfv_Ints8(_mm256_cvtepu8_epi32(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels))));
}

inline void qfv_multiplyPairsX86(const qfv_Ints4& a, const qfv_Ints4& b, qfv_Ints4& out) {
  out = qfv_Ints4(_mm_madd_epi16(__m128i(a), __m128i(b)));
}
KRT_FOR_AVX2 inline void qfv_multiplyPairsX86(const qfv_Ints8& a, const qfv_Ints8& b,
                                              qfv_Ints8& out) {
  out = qfv_Ints8(_mm256_madd_epi16(__m256i(a), __m256i(b)));
}
#endif

// One pixel to a lane.
template <class L>
KRT_INLINE typename L::Ints qfv_loadPixels(const uint8_t* pixels) {
  typename L::Ints out;
#if KRT_X86
  qfv_loadPixelsX86(pixels, out);
#else
  out = __builtin_convertvector(krt_load<krt_Vector<uint8_t, L::count> >(pixels), typename L::Ints);
#endif
  return out;
}

// In each lane, the product of the lower 16 bits plus that of the upper 16 bits, all signed.
template <class L>
KRT_INLINE typename L::Ints qfv_multiplyPairs(const typename L::Ints& a,
                                              const typename L::Ints& b) {
  typename L::Ints out;
#if KRT_X86
  qfv_multiplyPairsX86(a, b, out);
#else
  out = (a << 16 >> 16) * (b << 16 >> 16) + (a >> 16) * (b >> 16);
#endif
  return out;
}

// Lane i gets the entry that bits 8 to 15 of phase + i * step select. Single loads are faster here
// than a gather instruction.
template <class L>
KRT_INLINE typename L::Ints qfv_lookUp(const uint32_t* table, uint32_t phase, uint32_t step) {
  const auto next = [&]() KRT_INLINE_LAMBDA {
    return int32_t(table[uint8_t(std::exchange(phase, phase + step) >> 8)]);
  };
  if constexpr (L::count == 8)
    return typename L::Ints{next(), next(), next(), next(), next(), next(), next(), next()};
  else
    return typename L::Ints{next(), next(), next(), next()};
}
