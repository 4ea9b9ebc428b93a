// A product of codes of widths p and q, both at the top of 16 bits, is their plain product shifted
// left by 32 - p - q. From 12 on nothing is rounded away, and the shift can wait for the end: then
// the sum is a plain integer dot product. Bytes and words of 16 bits are multiplied where they
// lie, four-bit codes four to a word; other widths are unpacked in blocks.
#include "cue/compact_product.h"

#include <algorithm>

#include "kernel/runtime/wide.h"
#include "tensor/packed_codes.h"

namespace {

constexpr int32_t blockSize = kts_PackedBlocks::blockSize;

// So many products of bytes fit into 32 bits.
constexpr int32_t longRun = 1 << 16;

KRT_WIDE int64_t sumBytes(const int8_t* a, const int8_t* b, int32_t count) {
  int64_t total = 0;
  for (; count >= blockSize; ) {
    const int32_t run = std::min(count, longRun) / blockSize * blockSize;
    int32_t sum = 0;
    for (int32_t i = 0; i < run; i += blockSize) {
      int16_t x[blockSize], y[blockSize];  // they live in registers
      for (int32_t k = 0; k < blockSize; ++k) {
        x[k] = a[i + k];
        y[k] = b[i + k];
      }
      for (int32_t k = 0; k < blockSize; ++k) sum += int32_t(x[k]) * y[k];
    }
    total += sum;
    a += run, b += run, count -= run;
  }
  for (int32_t i = 0; i < count; ++i) total += a[i] * b[i];
  return total;
}

// Code K of the four in a word, with its sign.
template <int K>
int16_t nibble(uint16_t word) {
  return int16_t(int16_t(word << (12 - 4 * K)) >> 12);
}

KRT_WIDE int64_t sumNibbles(const kts_PackedWord* a, const kts_PackedWord* b, int32_t words) {
  int64_t total = 0;
  while (words > 0) {
    const int32_t run = std::min(words, longRun);
    int32_t sum = 0;
    for (int32_t i = 0; i < run; ++i) {
      const uint16_t x = a[i], y = b[i];
      sum += int16_t(nibble<0>(x) * nibble<0>(y) + nibble<1>(x) * nibble<1>(y) +
                     nibble<2>(x) * nibble<2>(y) + nibble<3>(x) * nibble<3>(y));
    }
    total += sum;
    a += run, b += run, words -= run;
  }
  return total;
}

KRT_WIDE int64_t sumRounded(const int16_t* a, const int16_t* b, int32_t count, int32_t shift) {
  int32_t sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += ((int32_t(a[i]) * b[i] << shift) + 2048) >> 12;
  return sum;
}

KRT_WIDE int64_t sumExact(const int16_t* a, const int16_t* b, int32_t count) {
  int32_t sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += int32_t(a[i]) * b[i];
  return sum;
}

KRT_WIDE int64_t sumShorts(const kts_PackedWord* a, const kts_PackedWord* b, int32_t count) {
  int64_t total = 0;
  while (count > 0) {
    const int32_t run = std::min(count, 4096);
    int32_t sum = 0;
    for (int32_t i = 0; i < run; ++i)
      sum += (int32_t(int16_t(a[i])) * int16_t(b[i]) + 2048) >> 12;
    total += sum;
    a += run, b += run, count -= run;
  }
  return total;
}

template <class Word>
const Word* wordsOf(const kvc_PackedCodes& codes) {
  return static_cast<const Word*>(codes.words);
}

int64_t sumBlocks(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int32_t shift) {
  kts_PackedBlocks x(a.words, a.wordCount, a.bits), y(b.words, b.wordCount, b.bits);
  int64_t total = 0;
  for (int32_t left = a.size; left > 0; left -= blockSize) {
    const int32_t count = std::min(left, blockSize);
    const int16_t* p = x.next();
    const int16_t* q = y.next();
    total += shift >= 12 ? sumExact(p, q, count) : sumRounded(p, q, count, shift);
  }
  return shift >= 12 ? total << (shift - 12) : total;
}

}  // namespace

int64_t kvc_packedProduct(const kvc_PackedCodes& a, const kvc_PackedCodes& b) {
  if (a.bits == 8 && b.bits == 8)
    return sumBytes(wordsOf<int8_t>(a), wordsOf<int8_t>(b), a.size) << 4;
  if (a.bits == 16 && b.bits == 16)
    return sumShorts(wordsOf<kts_PackedWord>(a), wordsOf<kts_PackedWord>(b), a.size);
  if (a.bits == 4 && b.bits == 4 && a.size % 4 == 0)
    return sumNibbles(wordsOf<kts_PackedWord>(a), wordsOf<kts_PackedWord>(b), a.size / 4) << 12;
  return sumBlocks(a, b, 32 - a.bits - b.bits);
}

static int32_t codeAt(const kvc_PackedCodes& codes, int32_t i) {
  const auto* words = wordsOf<kts_PackedWord>(codes);
  uint32_t code = 0;
  for (int32_t k = 0; k < codes.bits; ++k) {
    const int64_t bit = int64_t(i) * codes.bits + k;
    code |= uint32_t(words[bit / 16] >> (bit % 16) & 1) << k;
  }
  return int16_t(code << (16 - codes.bits));
}

int64_t kvc_packedProductPlain(const kvc_PackedCodes& a, const kvc_PackedCodes& b) {
  int64_t sum = 0;
  for (int32_t i = 0; i < a.size; ++i) sum += (codeAt(a, i) * codeAt(b, i) + 2048) >> 12;
  return sum;
}
