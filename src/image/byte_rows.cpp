#include "image/byte_rows.h"

#if defined(__x86_64__) || defined(__i386__)
#include <immintrin.h>
#define KIM_AVX2 1
#endif

using Plain = kim_ScalingRules<kim_ByteScaling, uint8_t>;

#ifdef KIM_AVX2
static bool hasAvx2() { return __builtin_cpu_supports("avx2"); }

[[gnu::target("avx2")]] static int32_t halveColumnsWide(const uint8_t* in, uint8_t* out,
                                                        int32_t count) {
  const __m256i even = _mm256_set1_epi16(0xFF);
  int32_t i = 0;
  for (; i + 32 <= count; i += 32) {
    const __m256i a = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(in + 2 * i));
    const __m256i b = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(in + 2 * i + 32));
    const __m256i lowMean = _mm256_avg_epu16(_mm256_and_si256(a, even), _mm256_srli_epi16(a, 8));
    const __m256i highMean = _mm256_avg_epu16(_mm256_and_si256(b, even), _mm256_srli_epi16(b, 8));
    // Packing works on the two halves of a register apart; put them back in order.
    const __m256i packed = _mm256_packus_epi16(lowMean, highMean);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(out + i),
                        _mm256_permute4x64_epi64(packed, 0b11'01'10'00));
  }
  return i;
}

// Eight new columns lie within 16 old ones, since a step is shorter than 2: one load and one
// shuffle fetch them.
[[gnu::target("avx2")]] static int32_t mixColumnsWide(const uint8_t* row, int32_t rowWidth,
                                                      const kim_AxisTable& columns, float* out) {
  const int32_t* first = columns.groupFirst.data();
  const uint16_t* pair = columns.groupPairs.data();
  const float* secondWeight = columns.secondWeight.data();
  const __m256i lowByte = _mm256_set1_epi32(0xFF);
  const __m256 whole = _mm256_set1_ps(1);
  int32_t groups = columns.first.size() / 8;
  while (groups > 0 && first[groups - 1] + 16 > rowWidth) --groups;
  for (int32_t group = 0; group < groups; ++group) {
    const int32_t i = 8 * group;
    const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + first[group]));
    const __m128i order = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pair + i));
    const __m256i pairs = _mm256_cvtepu16_epi32(_mm_shuffle_epi8(pixels, order));
    const __m256 left = _mm256_cvtepi32_ps(_mm256_and_si256(pairs, lowByte));
    const __m256 right = _mm256_cvtepi32_ps(_mm256_srli_epi32(pairs, 8));
    const __m256 weight = _mm256_loadu_ps(secondWeight + i);
    _mm256_storeu_ps(out + i, _mm256_add_ps(_mm256_mul_ps(left, _mm256_sub_ps(whole, weight)),
                                            _mm256_mul_ps(right, weight)));
  }
  return 8 * groups;
}

[[gnu::target("avx2")]] static int32_t mixRowsWide(const float* a, const float* b, float weightA,
                                                   float weightB, uint8_t* out, int32_t count) {
  const __m256 wideA = _mm256_set1_ps(weightA);
  const __m256 wideB = _mm256_set1_ps(weightB);
  const auto eight = [&](int32_t i) __attribute__((target("avx2"))) {
    return _mm256_cvttps_epi32(_mm256_add_ps(_mm256_mul_ps(_mm256_loadu_ps(a + i), wideA),
                                             _mm256_mul_ps(_mm256_loadu_ps(b + i), wideB)));
  };
  const __m256i order = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
  int32_t i = 0;
  for (; i + 32 <= count; i += 32) {
    const __m256i low = _mm256_packs_epi32(eight(i), eight(i + 8));
    const __m256i high = _mm256_packs_epi32(eight(i + 16), eight(i + 24));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(out + i),
                        _mm256_permutevar8x32_epi32(_mm256_packus_epi16(low, high), order));
  }
  return i;
}
#endif

void kim_ByteScaling::halveColumns(const uint8_t* in, uint8_t* out, int32_t count) {
  int32_t done = 0;
#ifdef KIM_AVX2
  if (hasAvx2()) done = halveColumnsWide(in, out, count);
#endif
  Plain::halveColumns(in + 2 * int64_t(done), out + done, count - done);
}

void kim_ByteScaling::mixColumns(const uint8_t* row, int32_t rowWidth, const kim_AxisTable& columns,
                                 float* out) {
  int32_t done = 0;
#ifdef KIM_AVX2
  if (hasAvx2() && columns.next == 1) done = mixColumnsWide(row, rowWidth, columns, out);
#endif
  Plain::mixColumnsFrom(done, row, columns, out);
}

void kim_ByteScaling::mixRows(const float* a, const float* b, float weightA, float weightB,
                              uint8_t* out, int32_t count) {
  int32_t done = 0;
#ifdef KIM_AVX2
  if (hasAvx2()) done = mixRowsWide(a, b, weightA, weightB, out, count);
#endif
  Plain::mixRows(a + done, b + done, weightA, weightB, out + done, count - done);
}
