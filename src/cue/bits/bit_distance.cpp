#include "cue/bits/bit_distance.h"

uint32_t qfh_hammingDistance(const uint32_t* a, const uint32_t* b, int32_t words) {
  return krt_wide<krt_SSE42>([=]<class L>(L) { return qfh_differingBits<L>(a, b, words); });
}

uint32_t qfh_hammingDistance1024(const uint32_t* a, const uint32_t* b) {
  return krt_wide<krt_SSE42>([=]<class L>(L) { return qfh_differingBits<L>(a, b, 32); });
}

float qfh_bitSimilarity(const uint32_t* a, const uint32_t* b, int32_t bits) {
  return qfh_equalFraction(bits, qfh_hammingDistance(a, b, qfh_wordsForBits(bits)));
}
