/*
 * Asks the processor once, while static objects are initialized, how far up the levels it can go,
 * and keeps the answer in krt_vectorLevel, by which krt_runHighest picks a body.
 */
#include "kernel/runtime/wide.h"

krt_VectorLevel krt_processorLevel() {
#if KRT_X86
  __builtin_cpu_init();  // this runs while the library loads, maybe before the runtime has asked
  if (!__builtin_cpu_supports("ssse3")) return krt_BASE_LEVEL;
  // One missing feature ends the climb: AVX2 without popcnt still counts as krt_SSSE3.
  if (!__builtin_cpu_supports("sse4.2") || !__builtin_cpu_supports("popcnt")) return krt_SSSE3;
  if (!__builtin_cpu_supports("avx2") || !__builtin_cpu_supports("bmi")) return krt_SSE42;
  const bool avx512 = __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512dq") &&
                      __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("avx512vbmi") &&
                      __builtin_cpu_supports("avx512vpopcntdq");
  return avx512 ? krt_AVX512 : krt_AVX2;
#else
  return krt_BASE_LEVEL;
#endif
}

krt_VectorLevel krt_vectorLevel = krt_processorLevel();
