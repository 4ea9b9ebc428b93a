// Distances between patterns of bits, packed into 32-bit words from the lowest bit on.
#pragma once

#include <cstdint>

#include "kernel/basic/int_utils.h"
#include "kernel/runtime/wide.h"

// The number of words that hold so many bits.
inline int32_t qfh_wordsForBits(int32_t bits) { return (bits >> 5) + ((bits & 31) != 0); }

// The number of bits in which two patterns differ.
uint32_t qfh_hammingDistance(const uint32_t* a, const uint32_t* b, int32_t words);
uint32_t qfh_hammingDistance1024(const uint32_t* a, const uint32_t* b);  // of 32 words

// The fraction of equal bits; NaN for no bits. Whole words are compared, so differences in the
// unused bits of the last word lower it too.
float qfh_bitSimilarity(const uint32_t* a, const uint32_t* b, int32_t bits);

// ---- For the bodies of krt_wide -----------------------------------------------------------------

// Replaces each byte of a 32-bit word, or of a vector of them, by the number of its set bits.
template <class Bits>
KRT_INLINE Bits qfh_countInBytes(const Bits& bits) {
  const Bits pairs = bits - (bits >> 1 & 0x55555555);
  const Bits nibbles = (pairs & 0x33333333) + (pairs >> 2 & 0x33333333);
  return (nibbles + (nibbles >> 4)) & 0x0f0f0f0f;
}

template <class L>
KRT_INLINE uint32_t qfh_differingBits(const uint32_t* a, const uint32_t* b, int32_t words) {
  if (words <= 0) return 0;
  uint32_t sum = 0;
  if constexpr (KRT_X86 && L::level < krt_SSE42) {  // no popcnt instruction before SSE4.2
    for (int32_t i = 0; i < words; ++i) sum += qfh_countInBytes(a[i] ^ b[i]) * 0x01010101 >> 24;
  } else {
    const auto inTwoWords = [=](int32_t i) KRT_INLINE_LAMBDA {
      return uint32_t(__builtin_popcountll(krt_load<uint64_t>(a + i) ^ krt_load<uint64_t>(b + i)));
    };
    int32_t i = 0;
    for (; i <= words - 4; i += 4) sum += inTwoWords(i) + inTwoWords(i + 2);
    if (words & 2) sum += inTwoWords(i);
    if (words & 1) sum += uint32_t(__builtin_popcount(a[words - 1] ^ b[words - 1]));
  }
  return sum;
}

KRT_INLINE float qfh_equalFraction(int32_t bits, uint32_t differing) {
  return float(int32_t(uint32_t(bits) - differing)) / float(bits);
}
