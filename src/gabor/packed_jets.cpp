#include "gabor/packed_jets.h"

#include <bit>
#include <cstring>

#include "kernel/runtime/fatal.h"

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

void kgc_unpackReducedWords(const void* words, int32_t wordCount, int32_t coeffs, int32_t absBits,
                            int32_t phsBits, int16_t* values, int32_t capacity) {
  krt_require(isReduced(absBits, phsBits) && coeffs >= 0 && int64_t(coeffs) * 2 <= capacity);
  const int32_t bits = absBits + phsBits;
  const uint32_t absMask = (1u << absBits) - 1;
  const uint32_t phsMask = (1u << phsBits) - 1;
  const char* next = static_cast<const char*>(words);
  const char* end = next + int64_t(wordCount) * 4;
  uint64_t stream = 0;
  int32_t held = 0;  // bits in it
  for (int32_t i = 0; i < coeffs; ++i) {
    if (held < bits) {
      uint32_t word = 0;
      if (next < end) std::memcpy(&word, next, 4), next += 4;
      stream |= uint64_t(word) << held;
      held += 32;
    }
    values[2 * i] = int16_t((stream & absMask) << (14 - absBits));
    values[2 * i + 1] = int16_t(uint16_t((stream >> absBits & phsMask) << (16 - phsBits)));
    stream >>= bits;
    held -= bits;
  }
}
