#include "cue/quantised/quantised_lanes.h"

#if defined(__x86_64__)
#include <immintrin.h>
#endif

#include <algorithm>

#pragma GCC diagnostic ignored "-Wpsabi"  // no vector leaves this file

namespace {

constexpr int32_t wordsPerBlock = qqc_WORDS_PER_BLOCK;
constexpr int32_t codesPerBlock = 8 * wordsPerBlock;

#if defined(__x86_64__)
// Here a register holds the 16 values of a code, and one instruction looks up 16 codes.
#if !defined(__clang__)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"  // from the compiler's own header
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#endif
#define AVX512 [[gnu::target("avx512f")]]

AVX512 inline __m512 codeValues() {
  return _mm512_setr_ps(-15, -13, -11, -9, -7, -5, -3, -1, 1, 3, 5, 7, 9, 11, 13, 15);
}

// Up to 16 words; 0 beyond. (Full loads are plain ones: the memory runs ahead of those only.)
AVX512 inline __m512i load(const uint32_t* words, int32_t count) {
  if (count >= 16) return _mm512_loadu_si512(words);
  return _mm512_maskz_loadu_epi32(__mmask16((1 << count) - 1), words);
}

AVX512 inline void add(__m512d& low, __m512d& high, __m512 products) {
  const __m512d upper = _mm512_castps_pd(products);
  low = _mm512_add_pd(low, _mm512_cvtps_pd(_mm512_castps512_ps256(products)));
  high = _mm512_add_pd(high, _mm512_cvtps_pd(_mm256_castpd_ps(_mm512_extractf64x4_pd(upper, 1))));
}

AVX512 double sumCodesAvx512(const uint32_t* a, const uint32_t* b, int32_t words,
                             const float* weights) {
  const __m512 values = codeValues();
  __m512d s0 = _mm512_setzero_pd(), s1 = s0, s2 = s0, s3 = s0;
  for (int32_t w = 0; w < words; w += 16) {
    __m512i p = load(a + w, words - w);
    __m512i q = load(b + w, words - w);
#pragma GCC unroll 4
    for (int32_t k = 0; k < 8; k += 2, weights += 32) {
      const __m512 even =
          _mm512_mul_ps(_mm512_permutexvar_ps(p, values), _mm512_permutexvar_ps(q, values));
      add(s0, s1, _mm512_mul_ps(even, _mm512_loadu_ps(weights)));
      p = _mm512_srli_epi32(p, 4);
      q = _mm512_srli_epi32(q, 4);
      const __m512 odd =
          _mm512_mul_ps(_mm512_permutexvar_ps(p, values), _mm512_permutexvar_ps(q, values));
      add(s2, s3, _mm512_mul_ps(odd, _mm512_loadu_ps(weights + 16)));
      p = _mm512_srli_epi32(p, 4);
      q = _mm512_srli_epi32(q, 4);
    }
  }
  return _mm512_reduce_add_pd(_mm512_add_pd(_mm512_add_pd(s0, s1), _mm512_add_pd(s2, s3)));
}

AVX512 double sumWordsAvx512(const uint32_t* a, const uint32_t* b, int32_t words,
                             const float* weights) {
  const __m512 values = codeValues();
  __m512d s0 = _mm512_setzero_pd(), s1 = s0;
  for (int32_t w = 0; w < words; w += 16) {
    __m512i p = load(a + w, words - w);
    __m512i q = load(b + w, words - w);
    __m512 terms = _mm512_setzero_ps();  // whole numbers up to 1800: exact in every step
#pragma GCC unroll 8
    for (int32_t k = 0; k < 8; ++k) {
      terms = _mm512_fmadd_ps(_mm512_permutexvar_ps(p, values), _mm512_permutexvar_ps(q, values),
                              terms);
      p = _mm512_srli_epi32(p, 4);
      q = _mm512_srli_epi32(q, 4);
    }
    const auto* wordWeights = reinterpret_cast<const uint32_t*>(weights + w);
    add(s0, s1, _mm512_mul_ps(terms, _mm512_castsi512_ps(load(wordWeights, words - w))));
  }
  return _mm512_reduce_add_pd(_mm512_add_pd(s0, s1));
}

#undef AVX512
#define AVX2 [[gnu::target("avx2")]]

// Eight words at once. Each 32-bit lane holds a word, as two halves of 16 bits with four codes.
AVX2 inline __m256i load8(const void* from) {
  return _mm256_loadu_si256(static_cast<const __m256i*>(from));
}

// The terms of code k of every half.
AVX2 inline __m256i halfTerms(__m256i a, __m256i b, int32_t k) {
  const __m256i mask = _mm256_set1_epi16(30), offset = _mm256_set1_epi16(15);
  a = k > 0 ? _mm256_srli_epi16(a, 4 * k - 1) : _mm256_slli_epi16(a, 1);
  b = k > 0 ? _mm256_srli_epi16(b, 4 * k - 1) : _mm256_slli_epi16(b, 1);
  return _mm256_mullo_epi16(_mm256_sub_epi16(_mm256_and_si256(a, mask), offset),
                            _mm256_sub_epi16(_mm256_and_si256(b, mask), offset));
}
AVX2 inline __m256i lowHalves(__m256i x) { return _mm256_srai_epi32(_mm256_slli_epi32(x, 16), 16); }
AVX2 inline __m256i highHalves(__m256i x) { return _mm256_srai_epi32(x, 16); }

AVX2 inline void add(__m256d& low, __m256d& high, __m256i terms, const float* weights) {
  const __m256 products = _mm256_mul_ps(_mm256_cvtepi32_ps(terms), _mm256_loadu_ps(weights));
  low = _mm256_add_pd(low, _mm256_cvtps_pd(_mm256_castps256_ps128(products)));
  high = _mm256_add_pd(high, _mm256_cvtps_pd(_mm256_extractf128_ps(products, 1)));
}

AVX2 double total(__m256d sums) {
  double lanes[4];
  _mm256_storeu_pd(lanes, sums);
  return (lanes[0] + lanes[1]) + (lanes[2] + lanes[3]);
}

AVX2 double sumBlocksAvx2(const uint32_t* a, const uint32_t* b, int32_t blocks,
                          const float* blockWeights) {
  __m256d s0 = _mm256_setzero_pd(), s1 = s0, s2 = s0, s3 = s0;
  for (int32_t half = 0; half < 2 * blocks; ++half, a += 8, b += 8) {
    const __m256i p = load8(a), q = load8(b);
    const float* weights = blockWeights + half / 2 * codesPerBlock + half % 2 * 8;
#pragma GCC unroll 4
    for (int32_t k = 0; k < 4; ++k) {  // codes k and k + 4
      const __m256i terms = halfTerms(p, q, k);
      add(s0, s1, lowHalves(terms), weights + 16 * k);
      add(s2, s3, highHalves(terms), weights + 16 * (k + 4));
    }
  }
  return total(_mm256_add_pd(_mm256_add_pd(s0, s1), _mm256_add_pd(s2, s3)));
}

AVX2 double sumWordsAvx2(const uint32_t* a, const uint32_t* b, int32_t words,
                         const float* weights) {
  __m256d s0 = _mm256_setzero_pd(), s1 = s0;
  int32_t w = 0;
  for (; w + 8 <= words; w += 8) {
    const __m256i p = load8(a + w), q = load8(b + w);
    const __m256i terms =
        _mm256_add_epi16(_mm256_add_epi16(halfTerms(p, q, 0), halfTerms(p, q, 1)),
                         _mm256_add_epi16(halfTerms(p, q, 2), halfTerms(p, q, 3)));
    add(s0, s1, _mm256_add_epi32(lowHalves(terms), highHalves(terms)), weights + w);
  }
  double sum = total(_mm256_add_pd(s0, s1));
  for (; w < words; ++w) sum += float(qqc_wordTerm(a[w], b[w])) * weights[w];
  return sum;
}

#undef AVX2
#if !defined(__clang__)
#pragma GCC diagnostic pop
#endif
bool haveAvx512() { return __builtin_cpu_supports("avx512f"); }
bool haveAvx2() { return __builtin_cpu_supports("avx2"); }
#endif

// The same for every other processor, in the vectors of the compiler.
using Halves [[gnu::vector_size(32)]] = uint16_t;
using Words [[gnu::vector_size(32)]] = int32_t;
using Floats [[gnu::vector_size(32)]] = float;
using Doubles [[gnu::vector_size(32)]] = double;
using PlacedHalves [[gnu::vector_size(32), gnu::aligned(4), gnu::may_alias]] = uint16_t;
using PlacedFloats [[gnu::vector_size(32), gnu::aligned(4), gnu::may_alias]] = float;

double sumBlocks(const uint32_t* a, const uint32_t* b, int32_t blocks, const float* blockWeights) {
  Doubles s0 = {}, s1 = {}, s2 = {}, s3 = {};
  for (int32_t half = 0; half < 2 * blocks; ++half, a += 8, b += 8) {
    const Halves p = *reinterpret_cast<const PlacedHalves*>(a);
    const Halves q = *reinterpret_cast<const PlacedHalves*>(b);
    const float* weights = blockWeights + half / 2 * codesPerBlock + half % 2 * 8;
#pragma GCC unroll 4
    for (int32_t k = 0; k < 4; ++k) {  // codes k and k + 4
      const Halves u = ((k > 0 ? p >> (4 * k - 1) : p << 1) & 30) - 15;
      const Halves v = ((k > 0 ? q >> (4 * k - 1) : q << 1) & 30) - 15;
      const Words terms = Words(u * v);
      const Floats low = __builtin_convertvector(terms << 16 >> 16, Floats) *
                         *reinterpret_cast<const PlacedFloats*>(weights + 16 * k);
      const Floats high = __builtin_convertvector(terms >> 16, Floats) *
                          *reinterpret_cast<const PlacedFloats*>(weights + 16 * (k + 4));
      s0 += __builtin_convertvector(__builtin_shufflevector(low, low, 0, 1, 2, 3), Doubles);
      s1 += __builtin_convertvector(__builtin_shufflevector(low, low, 4, 5, 6, 7), Doubles);
      s2 += __builtin_convertvector(__builtin_shufflevector(high, high, 0, 1, 2, 3), Doubles);
      s3 += __builtin_convertvector(__builtin_shufflevector(high, high, 4, 5, 6, 7), Doubles);
    }
  }
  const Doubles sums = (s0 + s1) + (s2 + s3);
  return sums[0] + sums[1] + sums[2] + sums[3];
}

double sumWords(const uint32_t* a, const uint32_t* b, int32_t words, const float* weights) {
  Doubles s0 = {}, s1 = {};
  int32_t w = 0;
  for (; w + 8 <= words; w += 8) {
    const Halves p = *reinterpret_cast<const PlacedHalves*>(a + w);
    const Halves q = *reinterpret_cast<const PlacedHalves*>(b + w);
    Halves halfTerms = {};
#pragma GCC unroll 4
    for (int32_t k = 0; k < 4; ++k) {
      const Halves u = ((k > 0 ? p >> (4 * k - 1) : p << 1) & 30) - 15;
      const Halves v = ((k > 0 ? q >> (4 * k - 1) : q << 1) & 30) - 15;
      halfTerms += u * v;
    }
    const Words terms = Words(halfTerms);
    const Floats products = __builtin_convertvector((terms << 16 >> 16) + (terms >> 16), Floats) *
                            *reinterpret_cast<const PlacedFloats*>(weights + w);
    s0 += __builtin_convertvector(__builtin_shufflevector(products, products, 0, 1, 2, 3), Doubles);
    s1 += __builtin_convertvector(__builtin_shufflevector(products, products, 4, 5, 6, 7), Doubles);
  }
  const Doubles sums = s0 + s1;
  double sum = sums[0] + sums[1] + sums[2] + sums[3];
  for (; w < words; ++w) sum += float(qqc_wordTerm(a[w], b[w])) * weights[w];
  return sum;
}

using SumBlocks = double(const uint32_t* a, const uint32_t* b, int32_t blocks,
                         const float* blockWeights);

}  // namespace

double qqc_sumCodes(const uint32_t* a, const uint32_t* b, int32_t words,
                    const float* blockWeights) {
  SumBlocks* sum = sumBlocks;
#if defined(__x86_64__)
  if (haveAvx512()) return sumCodesAvx512(a, b, words, blockWeights);
  if (haveAvx2()) sum = sumBlocksAvx2;
#endif
  const int32_t blocks = words / wordsPerBlock;
  const int32_t done = blocks * wordsPerBlock;
  const double whole = sum(a, b, blocks, blockWeights);
  if (done == words) return whole;
  uint32_t lastA[wordsPerBlock] = {}, lastB[wordsPerBlock] = {};  // missing words weigh nothing
  std::copy(a + done, a + words, lastA);
  std::copy(b + done, b + words, lastB);
  return whole + sum(lastA, lastB, 1, blockWeights + blocks * codesPerBlock);
}

double qqc_sumWords(const uint32_t* a, const uint32_t* b, int32_t words, const float* weights) {
#if defined(__x86_64__)
  if (haveAvx512()) return sumWordsAvx512(a, b, words, weights);
  if (haveAvx2()) return sumWordsAvx2(a, b, words, weights);
#endif
  return sumWords(a, b, words, weights);
}
