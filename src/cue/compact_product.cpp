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

// Products of four and of six bits fit into 16 bits, and so do the sums of a few.
using Halves [[gnu::vector_size(32)]] = int16_t;
using Words [[gnu::vector_size(32)]] = int32_t;
using PlacedHalves [[gnu::vector_size(32), gnu::aligned(2), gnu::may_alias]] = int16_t;

// Four codes to a word of 16 bits. Returns how many words it did; the rest is less than a vector.
KRT_WIDE int32_t sumNibbles(const kts_PackedWord* a, const kts_PackedWord* b, int32_t words,
                            int64_t& sum) {
  constexpr int32_t lanes = 16;
  constexpr int32_t longest = 64 * lanes;  // 64 times four products of at most 64
  int32_t at = 0;
  while (words - at >= lanes) {
    const int32_t end = at + std::min(words - at, longest) / lanes * lanes;
    Halves partial = {};
    for (; at < end; at += lanes) {
      const Halves x = *reinterpret_cast<const PlacedHalves*>(a + at);
      const Halves y = *reinterpret_cast<const PlacedHalves*>(b + at);
      partial += (x << 12 >> 12) * (y << 12 >> 12) + (x << 8 >> 12) * (y << 8 >> 12) +
                 (x << 4 >> 12) * (y << 4 >> 12) + (x >> 12) * (y >> 12);
    }
    for (int32_t lane = 0; lane < lanes; ++lane) sum += partial[lane];
  }
  return at;
}

// Six-bit codes, 16 to six words. Each code lies within two neighbouring bytes: these go into a
// lane of 16 bits, a product shifts the code to the top, and the shift back drops its neighbours.
// Reads 16 bytes for 12, and stops where they end. Returns how many words it did.
KRT_WIDE int32_t sumSixBits(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int64_t& sum) {
  using Bytes [[gnu::vector_size(16)]] = uint8_t;
  using PlacedBytes [[gnu::vector_size(16), gnu::aligned(1), gnu::may_alias]] = uint8_t;
  using Lanes [[gnu::vector_size(16)]] = int16_t;
  constexpr Lanes toTop = {1024, 16, 64, 256, 1024, 16, 64, 256};
  constexpr int32_t longest = 15;  // times two products of at most 1024

  const auto* x = static_cast<const uint8_t*>(a.words);
  const auto* y = static_cast<const uint8_t*>(b.words);
  const int64_t readable = (std::min(a.wordCount, b.wordCount) * 2 - 4) / 12;
  const int32_t groups = int32_t(std::clamp<int64_t>(readable, 0, a.size / 16));
  for (int32_t done = 0; done < groups;) {
    const int32_t run = std::min(groups - done, longest);
    Lanes partial = {};
    for (int32_t i = 0; i < run; ++i, x += 12, y += 12) {
      const Bytes p = *reinterpret_cast<const PlacedBytes*>(x);
      const Bytes q = *reinterpret_cast<const PlacedBytes*>(y);
      const Lanes p0 = Lanes(__builtin_shufflevector(p, p, 0, 1, 0, 1, 1, 2, 2, 3, 3, 4, 3, 4, 4, 5, 5, 6));
      const Lanes q0 = Lanes(__builtin_shufflevector(q, q, 0, 1, 0, 1, 1, 2, 2, 3, 3, 4, 3, 4, 4, 5, 5, 6));
      const Lanes p1 = Lanes(__builtin_shufflevector(p, p, 6, 7, 6, 7, 7, 8, 8, 9, 9, 10, 9, 10, 10, 11, 11, 12));
      const Lanes q1 = Lanes(__builtin_shufflevector(q, q, 6, 7, 6, 7, 7, 8, 8, 9, 9, 10, 9, 10, 10, 11, 11, 12));
      partial += (p0 * toTop >> 10) * (q0 * toTop >> 10) + (p1 * toTop >> 10) * (q1 * toTop >> 10);
    }
    for (int32_t lane = 0; lane < 8; ++lane) sum += partial[lane];
    done += run;
  }
  return groups * 6;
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

// The codes behind the first words, which end with a code.
kvc_PackedCodes from(const kvc_PackedCodes& codes, int32_t words) {
  return {wordsOf<kts_PackedWord>(codes) + words, codes.wordCount - words,
          codes.size - words * 16 / codes.bits, codes.bits};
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
  if (a.bits == 4 && b.bits == 4) {
    int64_t sum = 0;
    const int32_t done =
        sumNibbles(wordsOf<kts_PackedWord>(a), wordsOf<kts_PackedWord>(b), a.size / 4, sum);
    return (sum << 12) + sumBlocks(from(a, done), from(b, done), 24);
  }
  if (a.bits == 6 && b.bits == 6) {
    int64_t sum = 0;
    const int32_t done = sumSixBits(a, b, sum);
    return (sum << 8) + sumBlocks(from(a, done), from(b, done), 20);
  }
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
