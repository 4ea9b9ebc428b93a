#include "gabor/packed_jets.h"

#include <bit>
#include <cstring>

#include "kernel/runtime/fatal.h"
#include "kernel/runtime/lane_ops.h"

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
  // `bits` has the coefficient in its low bits; any bits above it are ignored.
  template <class Bits>
  KRT_INLINE Bits place(const Bits& bits) const {
    return (bits & absMask) << absShift | (bits >> abs) << phsShift;
  }
  int32_t abs;
  int32_t all;
  int32_t absShift;
  int32_t phsShift;  // drops what follows the coefficient
  uint32_t absMask;
};

// Unpacks one coefficient per lane, from the word where it begins and the next one. Returns the
// number done; it stops before it would read beyond the words.
template <class L>
KRT_INLINE int32_t unpackInLanes(const char* words, int32_t wordCount, int32_t coeffs,
                                 Widths widths, int16_t* values) {
  using Bits = typename L::Bits;
  const Bits offsets = krt_laneNumbers<Bits>() * uint32_t(widths.all);
  int32_t i = 0;
  for (; i + L::count <= coeffs; i += L::count) {
    const int64_t bit = int64_t(i) * widths.all;
    if (bit / 32 + L::count >= wordCount) break;
    const char* from = words + bit / 32 * 4;
    const Bits at = offsets + uint32_t(bit % 32);
    const Bits low = krt_pickWords<L>(krt_load<Bits>(from), at >> 5);
    const Bits high = krt_pickWords<L>(krt_load<Bits>(from + 4), at >> 5);
    // In two steps, since a shift by 32 is undefined.
    krt_store(values + 2 * i, widths.place(low >> (at & 31) | high << 1 << (~at & 31)));
  }
  return i;
}

}  // namespace

void kgc_unpackReducedWords(const void* data, int32_t wordCount, int32_t coeffs, int32_t absBits,
                            int32_t phsBits, int16_t* values, int32_t capacity) {
  krt_require(isReduced(absBits, phsBits) && coeffs >= 0 && int64_t(coeffs) * 2 <= capacity);
  const Widths widths(absBits, phsBits);
  const char* words = static_cast<const char*>(data);
  int32_t i = krt_wide([=]<class L>(L) {
    // Narrower registers cannot shift each lane by its own number of bits.
    if constexpr (L::level == krt_AVX2)
      return unpackInLanes<L>(words, wordCount, coeffs, widths, values);
    return 0;
  });
  int64_t next = int64_t(i) * widths.all / 32;
  uint64_t stream = 0;
  int32_t held = 0;  // the number of bits in `stream`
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
