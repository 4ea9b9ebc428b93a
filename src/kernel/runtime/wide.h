// Vector (SIMD) code has one body, which is compiled once for each level of processor that it
// names. Each call takes the highest of them that this processor has. All levels give the same
// bits, since no flag lets the compiler fuse or reorder float operations.
//
//   krt_wide([=] { for (int32_t i = 0; i < n; ++i) sums[i] += row[i]; });  // the compiler's lanes
//   krt_wide<krt_SSSE3, krt_AVX2>([=]<class L>(L) { scanRow<L>(row, n); });  // L is a krt_Lanes
//
// Capture by value, or every store of a byte makes the loop load the captured variables again.
// Only what is inlined into the body takes part, so mark the functions that it calls KRT_INLINE.
//
// A function or lambda that takes or returns a vector by value must be so marked, and on its first
// declaration: in a class template, clang ignores a mark on the definition alone. Left out of line,
// it is compiled for the base level and passes vectors of more than 128 bits in other registers
// than its caller, so lanes are lost without a warning. The preset "clang" enforces this: at -O0 it
// inlines nothing unmarked, and its tests run at every level that the processor has.
//
// What vector types cannot say goes into a small function with intrinsics, in a file of its own and
// under `#if KRT_X86`. Mark it `KRT_FOR_AVX2 inline` (not KRT_INLINE), let it take and give vectors
// by reference, as clang demands, and call it under `if constexpr (L::level >= krt_AVX2)`.
#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>

#if defined(__x86_64__) || defined(__i386__)
#define KRT_X86 1
#define KRT_FOR_SSSE3 __attribute__((target("ssse3")))
#define KRT_FOR_SSE42 __attribute__((target("sse4.2,popcnt")))
#define KRT_FOR_AVX2 __attribute__((target("avx2,popcnt,bmi")))
#define KRT_FOR_AVX512 \
  __attribute__((target("avx512f,avx512bw,avx512dq,avx512vl,avx512vbmi,avx512vpopcntdq,bmi")))
#else
#define KRT_X86 0
#endif

#define KRT_INLINE [[gnu::always_inline]] inline
#define KRT_INLINE_LAMBDA __attribute__((always_inline))  // stands behind the parameters

// Each level has all that those before it have.
enum krt_VectorLevel : int32_t {
  krt_BASE_LEVEL,  // what the build may take for granted: SSE2 or NEON
  krt_SSSE3,       // byte shuffles
  krt_SSE42,       // products of 32-bit lanes, population count
  krt_AVX2,        // 256 bits
  krt_AVX512,      // 512 bits
};

krt_VectorLevel krt_processorLevel();
// The processor's level, unless a test or a benchmark has lowered it.
extern krt_VectorLevel krt_vectorLevel;

template <class T, int32_t count>
struct krt_VectorOf {
  typedef T Type __attribute__((vector_size(sizeof(T) * count)));
};
template <class T, int32_t count>
using krt_Vector = typename krt_VectorOf<T, count>::Type;

// One register of a level, as lanes of 32 bits.
template <krt_VectorLevel Level>
struct krt_Lanes {
  static constexpr krt_VectorLevel level = Level;
  static constexpr int32_t count = Level == krt_AVX512 ? 16 : Level == krt_AVX2 ? 8 : 4;
  using Bits = krt_Vector<uint32_t, count>;
  using Ints = krt_Vector<int32_t, count>;
  using Floats = krt_Vector<float, count>;
  using Doubles = krt_Vector<double, count>;  // two registers
};

// Neither needs an aligned address.
template <class Vector>
KRT_INLINE Vector krt_load(const void* from) {
  Vector vector;
  std::memcpy(&vector, from, sizeof vector);
  return vector;
}
template <class Vector>
KRT_INLINE void krt_store(void* to, const Vector& vector) {
  std::memcpy(to, &vector, sizeof vector);
}

template <krt_VectorLevel level>
struct krt_CompiledFor;

// The body is called right here, since clang's `flatten` reaches only one call deep. It is copied
// here too: passed by value, it would be stored in pieces and loaded whole, which stalls each call.
#define KRT_COMPILED_FOR(level, target)                                  \
  template <>                                                            \
  struct krt_CompiledFor<level> {                                        \
    template <class Body>                                                \
    __attribute__((flatten)) target static auto run(const Body& given) { \
      Body body = given;                                                 \
      if constexpr (std::is_invocable_v<Body>)                           \
        return body();                                                   \
      else                                                               \
        return body(krt_Lanes<level>());                                 \
    }                                                                    \
  }
KRT_COMPILED_FOR(krt_BASE_LEVEL, );
#if KRT_X86
KRT_COMPILED_FOR(krt_SSSE3, KRT_FOR_SSSE3);
KRT_COMPILED_FOR(krt_SSE42, KRT_FOR_SSE42);
KRT_COMPILED_FOR(krt_AVX2, KRT_FOR_AVX2);
KRT_COMPILED_FOR(krt_AVX512, KRT_FOR_AVX512);
#endif
#undef KRT_COMPILED_FOR

template <krt_VectorLevel lowest, krt_VectorLevel... higher, class Body>
KRT_INLINE auto krt_runHighest(const Body& body) {
  if constexpr (KRT_X86 && sizeof...(higher) > 0) {
    constexpr krt_VectorLevel levels[] = {higher...};
    if (krt_vectorLevel >= levels[0]) return krt_runHighest<higher...>(body);
  }
  return krt_CompiledFor<lowest>::run(body);
}

// Name the levels in ascending order. The base level is always there; naming none adds AVX2.
template <krt_VectorLevel first = krt_AVX2, krt_VectorLevel... higher, class Body>
KRT_INLINE auto krt_wide(const Body& body) {
  return krt_runHighest<krt_BASE_LEVEL, first, higher...>(body);
}
