#include "image/byte_rows.h"

#if defined(__x86_64__) || defined(__i386__)
#include <immintrin.h>
#define KIM_AVX2 1
#endif

using Plain = kim_ScalingRules<kim_ByteScaling, uint8_t>;

// RGB cuts each of the two products between columns, grey and chroma only their mean.
template <int32_t channels>
static constexpr bool cutsProducts = channels == 3;

#ifdef KIM_AVX2
static bool hasAvx2() { return __builtin_cpu_supports("avx2"); }
static bool hasAvx512() { return __builtin_cpu_supports("avx512vbmi"); }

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

// Eight entries a step, whose pairs of bytes one shuffle fetches.
template <int32_t channels>
[[gnu::target("avx2")]] static void mixColumnsWide(const uint8_t* row, const kim_AxisTable& columns,
                                                   float* out) {
  const int32_t* start = columns.start.data();
  const uint32_t* shuffles = columns.shuffle.data();
  const float* weights = columns.weight.data();
  const int32_t size = columns.size;
  constexpr int32_t groups = channels == 3 ? 2 : 1;
  for (int32_t i = 0; i < size; i += 8, start += groups) {
    const auto* low = reinterpret_cast<const __m128i*>(row + start[0]);
    const auto* high = reinterpret_cast<const __m128i*>(row + start[groups - 1]);
    const auto* shuffle = reinterpret_cast<const __m256i*>(shuffles + i);
    const __m256i bytes = groups == 1 ? _mm256_broadcastsi128_si256(_mm_loadu_si128(low))
                                      : _mm256_loadu2_m128i(high, low);
    const __m256i pairs = _mm256_shuffle_epi8(bytes, _mm256_load_si256(shuffle));
    const __m256 left = _mm256_cvtepi32_ps(_mm256_and_si256(pairs, _mm256_set1_epi32(0xFFFF)));
    const __m256 right = _mm256_cvtepi32_ps(_mm256_srli_epi32(pairs, 16));
    const __m256 weight = _mm256_load_ps(weights + i);
    __m256 a = left * (1.0f - weight);
    __m256 b = right * weight;
    if (cutsProducts<channels>) {
      a = _mm256_round_ps(a, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
      b = _mm256_round_ps(b, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC);
    }
    _mm256_store_ps(out + i, a + b);
  }
}

// Sixteen entries read 32 bytes, or 36 with three channels. One permutation reaches them all.
template <int32_t channels>
static constexpr int32_t reach = channels == 3 ? 64 : 32;

using Ints16 = int32_t __attribute__((vector_size(64)));

template <int32_t channels>
[[gnu::target("avx512bw,avx512vbmi")]] static void mixColumnsWidest(const uint8_t* row,
                                                                    int32_t rowBytes,
                                                                    const kim_AxisTable& columns,
                                                                    float* out) {
  constexpr __mmask64 lowBytes = 0x1111111111111111;
  const int32_t* firsts = columns.first.data();
  const float* weights = columns.weight.data();
  const int32_t next = columns.next;
  const int32_t size = columns.size;
  const int32_t lastStart = rowBytes - reach<channels>;
  for (int32_t i = 0; i < size; i += 16) {
    // The first entry may be the last of three channels, and others those before it.
    const int32_t start = std::clamp(firsts[i] - (channels == 3 ? 2 : 0), 0, lastStart);
    const auto* from = reinterpret_cast<const __m256i*>(row + start);
    const __m512i bytes =
        channels == 3 ? _mm512_loadu_si512(from) : _mm512_castsi256_si512(_mm256_loadu_si256(from));
    const Ints16 first = (Ints16)_mm512_load_si512(firsts + i) - start;
    const Ints16 second = first + next;
    const auto left = (Ints16)_mm512_maskz_permutexvar_epi8(lowBytes, (__m512i)first, bytes);
    const auto right = (Ints16)_mm512_maskz_permutexvar_epi8(lowBytes, (__m512i)second, bytes);
    const __m512 weight = _mm512_load_ps(weights + i);
    __m512 a = __builtin_convertvector(left, __m512) * (1.0f - weight);
    __m512 b = __builtin_convertvector(right, __m512) * weight;
    if (cutsProducts<channels>) {
      a = __builtin_convertvector(__builtin_convertvector(a, Ints16), __m512);
      b = __builtin_convertvector(__builtin_convertvector(b, Ints16), __m512);
    }
    _mm512_store_ps(out + i, a + b);
  }
}

// The compiler does this one well by itself.
[[gnu::target("avx512bw,avx512vl")]] static void mixRowsWidest(const float* a, const float* b,
                                                               float weightA, float weightB,
                                                               uint8_t* out, int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    out[i] = kim_ByteScaling::finish(a[i], b[i], weightA, weightB);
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

template <int32_t channels>
void kim_mixByteColumns(const uint8_t* row, int32_t rowBytes, const kim_AxisTable& columns,
                        float* out) {
#ifdef KIM_AVX2
  if (rowBytes >= reach<channels> && hasAvx512())
    return mixColumnsWidest<channels>(row, rowBytes, columns, out);
  if (rowBytes >= 16 && hasAvx2()) return mixColumnsWide<channels>(row, columns, out);
#endif
  for (int32_t i = 0; i < columns.size; ++i) {
    const uint8_t* first = row + columns.first[i];
    const float weight = columns.weight[i];
    const float a = float(first[0]) * (1 - weight);
    const float b = float(first[columns.next]) * weight;
    out[i] = cutsProducts<channels> ? float(int32_t(a) + int32_t(b)) : a + b;
  }
}
template void kim_mixByteColumns<1>(const uint8_t*, int32_t, const kim_AxisTable&, float*);
template void kim_mixByteColumns<2>(const uint8_t*, int32_t, const kim_AxisTable&, float*);
template void kim_mixByteColumns<3>(const uint8_t*, int32_t, const kim_AxisTable&, float*);

void kim_ByteScaling::mixRows(const float* a, const float* b, float weightA, float weightB,
                              uint8_t* out, int32_t count) {
  int32_t done = 0;
#ifdef KIM_AVX2
  if (hasAvx512()) return mixRowsWidest(a, b, weightA, weightB, out, count);
  if (hasAvx2()) done = mixRowsWide(a, b, weightA, weightB, out, count);
#endif
  Plain::mixRows(a + done, b + done, weightA, weightB, out + done, count - done);
}
