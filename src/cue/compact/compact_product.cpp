// With codes of up to 8 bits the products at the top of 32 bits end in 16 zeros. Nothing is rounded
// away then, and the shift can wait for the end: the sum is a plain dot product. Codes of 4, 6, 8
// and 16 bits are multiplied where they lie; other widths are unpacked first.
#include "cue/compact/compact_product.h"

#include <algorithm>

#include "kernel/runtime/wide.h"
#include "tensor/packed_codes.h"

namespace {

using Short [[gnu::may_alias]] = int16_t;

template <class Value>
const Value* valuesOf(const kvc_PackedCodes& codes) {
  return static_cast<const Value*>(codes.words);
}

// Products of four and of six bits fit into 16 bits, and so do the sums of a few.
using Halves [[gnu::vector_size(32)]] = int16_t;
using PlacedHalves [[gnu::vector_size(32), gnu::aligned(2), gnu::may_alias]] = int16_t;

// Four codes to a word of 16 bits. Returns how many words it did; the rest is less than a vector.
KRT_WIDE int32_t sumNibbles(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int64_t& sum) {
  const auto* x = static_cast<const int16_t*>(a.words);
  const auto* y = static_cast<const int16_t*>(b.words);
  const int32_t words = a.size / 4;
  constexpr int32_t lanes = 16;
  constexpr int32_t longest = 64 * lanes;  // 64 times four products of at most 64
  int32_t at = 0;
  while (words - at >= lanes) {
    const int32_t end = at + std::min(words - at, longest) / lanes * lanes;
    Halves partial = {};
    for (; at < end; at += lanes) {
      const Halves p = *reinterpret_cast<const PlacedHalves*>(x + at);
      const Halves q = *reinterpret_cast<const PlacedHalves*>(y + at);
      partial += (p << 12 >> 12) * (q << 12 >> 12) + (p << 8 >> 12) * (q << 8 >> 12) +
                 (p << 4 >> 12) * (q << 4 >> 12) + (p >> 12) * (q >> 12);
    }
    for (int32_t lane = 0; lane < lanes; ++lane) sum += partial[lane];
  }
  return at;
}

// Six-bit codes, 16 to six words. Each code lies within two neighbouring bytes: these go into a
// lane of 16 bits, a product shifts the code to the top, and the shift back drops its neighbours.
// Reads 16 bytes for 12, and stops where they end. Returns how many words it did.
#define FIRST_EIGHT 0, 1, 0, 1, 1, 2, 2, 3, 3, 4, 3, 4, 4, 5, 5, 6
#define LAST_EIGHT 6, 7, 6, 7, 7, 8, 8, 9, 9, 10, 9, 10, 10, 11, 11, 12
KRT_WIDE int32_t sumSixBits(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int64_t& sum) {
  using Bytes [[gnu::vector_size(16)]] = uint8_t;
  using PlacedBytes [[gnu::vector_size(16), gnu::aligned(1), gnu::may_alias]] = uint8_t;
  using Lanes [[gnu::vector_size(16)]] = int16_t;
  using Bits [[gnu::vector_size(16)]] = uint16_t;
  constexpr Bits toTop = {1024, 16, 64, 256, 1024, 16, 64, 256};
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
      const Lanes p0 = Lanes(Bits(__builtin_shufflevector(p, p, FIRST_EIGHT)) * toTop) >> 10;
      const Lanes q0 = Lanes(Bits(__builtin_shufflevector(q, q, FIRST_EIGHT)) * toTop) >> 10;
      const Lanes p1 = Lanes(Bits(__builtin_shufflevector(p, p, LAST_EIGHT)) * toTop) >> 10;
      const Lanes q1 = Lanes(Bits(__builtin_shufflevector(q, q, LAST_EIGHT)) * toTop) >> 10;
      partial += p0 * q0 + p1 * q1;
    }
    for (int32_t lane = 0; lane < 8; ++lane) sum += partial[lane];
    done += run;
  }
  return groups * 6;
}

KRT_WIDE int64_t sumRounded(const Short* a, const Short* b, int32_t count) {
  int64_t total = 0;
  while (count > 0) {
    const int32_t run = std::min(count, 4096);  // its sum fits into 32 bits
    int32_t sum = 0;
    for (int32_t i = 0; i < run; ++i) sum += (int32_t(a[i]) * b[i] + 2048) >> 12;
    total += sum;
    a += run, b += run, count -= run;
  }
  return total;
}

// The codes behind the first words, which end with a code.
kvc_PackedCodes from(const kvc_PackedCodes& codes, int32_t words) {
  return {valuesOf<kts_PackedWord>(codes) + words, codes.wordCount - words,
          codes.size - int32_t(int64_t(words) * 16 / codes.bits), codes.bits};
}

template <class Value>
int64_t sumBlocks(const kvc_PackedCodes& a, const kvc_PackedCodes& b,
                  int64_t (*sumProducts)(const Value*, const Value*, int32_t)) {
  kts_PackedBlocks<Value> x(a.words, a.wordCount, a.bits), y(b.words, b.wordCount, b.bits);
  int64_t total = 0;
  for (int32_t left = a.size; left > 0; left -= x.blockSize) {
    const int32_t count = std::min(left, x.blockSize);
    total += sumProducts(x.next(count), y.next(count), count);
  }
  return total;
}

}  // namespace

int64_t kvc_packedProduct(const kvc_PackedCodes& a, const kvc_PackedCodes& b) {
  if (a.bits == 8 && b.bits == 8)
    return kts_sumBytes(valuesOf<int8_t>(a), valuesOf<int8_t>(b), a.size) << 4;
  if (a.bits == 16 && b.bits == 16)
    return sumRounded(valuesOf<Short>(a), valuesOf<Short>(b), a.size);
  if (a.bits == b.bits && (a.bits == 4 || a.bits == 6)) {
    int64_t sum = 0;
    const int32_t done = a.bits == 4 ? sumNibbles(a, b, sum) : sumSixBits(a, b, sum);
    const int64_t rest = sumBlocks<int8_t>(from(a, done), from(b, done), kts_sumBytes);
    return (sum << (20 - 2 * a.bits)) + (rest << 4);
  }
  if (a.bits <= 8 && b.bits <= 8) return sumBlocks<int8_t>(a, b, kts_sumBytes) << 4;
  return sumBlocks<int16_t>(a, b, sumRounded);
}

static int32_t codeAt(const kvc_PackedCodes& codes, int32_t i) {
  const auto* words = valuesOf<kts_PackedWord>(codes);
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
