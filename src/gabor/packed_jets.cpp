#include "gabor/packed_jets.h"

#include <bit>
#include <cstring>

#include "kernel/runtime/fatal.h"

#if defined(__x86_64__)
#include <immintrin.h>
#endif

static bool isReduced(int32_t absBits, int32_t phsBits) {
  return absBits >= 1 && absBits <= 14 && phsBits >= 1 && phsBits <= 16;
}

int32_t kgc_PackedJets::coeffCount() const {
  krt_require(layout.levels >= 0 && layout.directions >= 0 && cues >= 0);
  krt_require(isReduced(absBits, phsBits) || (absBits == 16 && phsBits == 16));
  const int64_t size = layout.blockSize();
  krt_require(size == blockSize && size * cues <= INT32_MAX / 4);
  return int32_t(size * cues);
}

void kgc_PackedJets::requireData() const {
  krt_require(int64_t(coeffCount()) * (absBits + phsBits) <= int64_t(wordCount) * 32);
}

static float floatOf(uint32_t word) { return std::bit_cast<float>(word); }

kgc_JetTemplate::kgc_JetTemplate(const uint32_t* form, int32_t available) {
  krt_require(form && available >= reducedHeader);
  classId = form[1];
  words = int32_t(form[0]);
  krt_require(words <= available && form[2] <= 100);

  const bool compact = classId == compactClass;
  const int32_t header = compact ? compactHeader : reducedHeader;
  krt_require((compact || classId == reducedClass) && words >= header);
  const uint32_t* numbers = form + (compact ? 7 : 5);
  jets.layout.maximum = floatOf(numbers[0]);
  jets.layout.factor = floatOf(numbers[1]);
  jets.layout.sigma = floatOf(numbers[2]);
  jets.layout.precision = floatOf(numbers[3]);
  jets.words = form + header;
  if (compact) {
    jets.blockSize = int32_t(form[3]);
    jets.cues = int32_t(form[4]);
    jets.layout.levels = int32_t(form[5]);
    jets.layout.directions = int32_t(form[6]);
    krt_require(form[11] % 2 == 0 && jets.layout.levels >= 0 && jets.layout.directions >= 0 &&
                jets.cues >= 0);
    jets.wordCount = int32_t(form[11]) / 2;
  } else {
    jets.absBits = int32_t(form[3] & 0xFFFF);
    jets.phsBits = int32_t(form[3] >> 16);
    jets.layout.levels = int32_t(form[4] & 0xFFFF);
    jets.layout.directions = int32_t(form[4] >> 16);
    jets.blockSize = int32_t(jets.layout.blockSize());
    jets.cues = int32_t(form[9]);
    jets.wordCount = int32_t(form[10]);
    krt_require(jets.reduced());
  }
  krt_require(jets.wordCount >= 0 && jets.wordCount <= words - header);
  if (!compact) jets.requireData();
}

namespace {

// Where the bits of a coefficient go: to the top of a magnitude of 14 bits and a phase of 16.
struct Widths {
  Widths(int32_t absBits, int32_t phsBits)
      : abs(absBits),
        all(absBits + phsBits),
        absShift(14 - absBits),
        phsShift(32 - phsBits),
        absMask((1u << absBits) - 1) {}
  // `bits` may hold more than the coefficient above it.
  uint32_t place(uint32_t bits) const {
    return (bits & absMask) << absShift | (bits >> abs) << phsShift;
  }
  int32_t abs;
  int32_t all;
  int32_t absShift;
  int32_t phsShift;  // drops what follows the coefficient
  uint32_t absMask;
};

#if defined(__x86_64__)
// Eight coefficients at once, each from the word where it begins and the next one. Returns how many
// it did; it stops before it would read beyond the words.
[[gnu::target("avx2")]] int32_t unpackAvx2(const char* words, int32_t wordCount, int32_t coeffs,
                                           const Widths& widths, int16_t* values) {
  const __m256i offsets =
      _mm256_mullo_epi32(_mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7), _mm256_set1_epi32(widths.all));
  const __m256i absMask = _mm256_set1_epi32(int32_t(widths.absMask));
  const __m128i abs = _mm_cvtsi32_si128(widths.abs);
  const __m128i absShift = _mm_cvtsi32_si128(widths.absShift);
  const __m128i phsShift = _mm_cvtsi32_si128(widths.phsShift);
  int32_t i = 0;
  for (; i + 8 <= coeffs; i += 8) {
    const int64_t bit = int64_t(i) * widths.all;
    if (bit / 32 + 9 > wordCount) break;
    const auto* from = reinterpret_cast<const __m256i*>(words + bit / 32 * 4);
    const auto* next = reinterpret_cast<const __m256i*>(words + bit / 32 * 4 + 4);
    const __m256i at = _mm256_add_epi32(offsets, _mm256_set1_epi32(int32_t(bit % 32)));
    const __m256i word = _mm256_srli_epi32(at, 5);
    const __m256i shift = _mm256_and_si256(at, _mm256_set1_epi32(31));
    const __m256i low = _mm256_permutevar8x32_epi32(_mm256_loadu_si256(from), word);
    const __m256i high = _mm256_permutevar8x32_epi32(_mm256_loadu_si256(next), word);
    const __m256i bits =
        _mm256_or_si256(_mm256_srlv_epi32(low, shift),
                        _mm256_sllv_epi32(high, _mm256_sub_epi32(_mm256_set1_epi32(32), shift)));
    const __m256i magnitudes = _mm256_sll_epi32(_mm256_and_si256(bits, absMask), absShift);
    const __m256i phases = _mm256_sll_epi32(_mm256_srl_epi32(bits, abs), phsShift);
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(values + 2 * i),
                        _mm256_or_si256(magnitudes, phases));
  }
  return i;
}
#endif

}  // namespace

void kgc_unpackReducedWords(const void* data, int32_t wordCount, int32_t coeffs, int32_t absBits,
                            int32_t phsBits, int16_t* values, int32_t capacity) {
  krt_require(isReduced(absBits, phsBits) && coeffs >= 0 && int64_t(coeffs) * 2 <= capacity);
  const Widths widths(absBits, phsBits);
  const char* words = static_cast<const char*>(data);
  int32_t i = 0;
#if defined(__x86_64__)
  if (__builtin_cpu_supports("avx2")) i = unpackAvx2(words, wordCount, coeffs, widths, values);
#endif
  int64_t next = int64_t(i) * widths.all / 32;
  uint64_t stream = 0;
  int32_t held = 0;  // bits in it
  const auto hold = [&] {
    uint32_t word = 0;
    if (next < wordCount) std::memcpy(&word, words + next * 4, 4);
    stream |= uint64_t(word) << held;
    held += 32;
    ++next;
  };
  if (const int32_t begun = int32_t(int64_t(i) * widths.all % 32)) {
    hold();
    stream >>= begun;
    held -= begun;
  }
  for (; i < coeffs; ++i) {
    if (held < widths.all) hold();
    const uint32_t coeff = widths.place(uint32_t(stream));
    std::memcpy(values + 2 * int64_t(i), &coeff, 4);
    stream >>= widths.all;
    held -= widths.all;
  }
}
