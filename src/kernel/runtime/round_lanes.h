// krt_roundToInt32 in every lane. On x86 that is one instruction, also for NaN and beyond int32.
#pragma once

#include "kernel/runtime/wide.h"

#if KRT_X86
#include <immintrin.h>

inline void krt_roundLanes(const krt_Vector<float, 4>& values, krt_Vector<int32_t, 4>& out) {
  out = krt_Vector<int32_t, 4>(_mm_cvtps_epi32(values));
}
KRT_FOR_AVX2 inline void krt_roundLanes(const krt_Vector<float, 8>& values,
                                        krt_Vector<int32_t, 8>& out) {
  out = krt_Vector<int32_t, 8>(_mm256_cvtps_epi32(values));
}
#else
template <class Floats, class Ints>
KRT_INLINE void krt_roundLanes(const Floats& values, Ints& out) {
  // From this size on a float is an integer, so adding it rounds a smaller one.
  const Floats integral = Floats{} + 0x1p23f;
  const Ints signs = Ints(values) & INT32_MIN;
  const Floats sizes = Floats(Ints(values) ^ signs);
  const Floats shift = Floats((Ints(integral) & (sizes < integral)) | signs);
  const Floats rounded = sizes < 0x1p31f ? (values + shift) - shift : Floats{} - 0x1p31f;
  out = __builtin_convertvector(rounded, Ints);
}
#endif
