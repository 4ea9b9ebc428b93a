// The wide loops of the quantised correlation: sums over several words at once, in no particular
// order. They serve where a double holds every partial sum exactly (quantised_correlation.cpp).
#pragma once

#include <cstdint>

// A code u of four bits counts as 2u - 15.
inline int32_t qqc_codeTerm(uint32_t a, uint32_t b, int32_t k) {
  return (2 * int32_t(a >> 4 * k & 15) - 15) * (2 * int32_t(b >> 4 * k & 15) - 15);
}
inline int32_t qqc_wordTerm(uint32_t a, uint32_t b) {
  int32_t sum = 0;
  for (int32_t k = 0; k < 8; ++k) sum += qqc_codeTerm(a, b, k);
  return sum;
}

// Words with a weight for each code. The weights come in blocks for 16 words: first those of code 0
// of all 16, then those of code 1, and so on. The last block is padded with 0.
constexpr int32_t qqc_WORDS_PER_BLOCK = 16;
double qqc_sumCodes(const uint32_t* a, const uint32_t* b, int32_t words, const float* blockWeights);

// Words with one weight each.
double qqc_sumWords(const uint32_t* a, const uint32_t* b, int32_t words, const float* weights);
