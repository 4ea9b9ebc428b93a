// Two codes of up to 8 bits, each at the top of 16 bits, have a product that ends in 16 zero bits.
// The rounding then loses nothing and the shift can be done at the end, so the sum is a plain dot
// product. Codes of 4, 6, 8 and 16 bits are multiplied in place; other widths are unpacked first.
#include "cue/compact/compact_product.h"

#include <algorithm>
#include <utility>

#include "kernel/runtime/lane_ops.h"
#include "tensor/packed_codes.h"

namespace {

using Short [[gnu::may_alias]] = int16_t;

template <class Value>
const Value* valuesOf(const kvc_PackedCodes& codes) {
  return static_cast<const Value*>(codes.words);
}

// The code of `bits` bits that stands at the top of each lane, with its sign.
template <int32_t bits, class ShortBits>
KRT_INLINE auto topCode(const ShortBits& lanes) {
  return krt_Vector<int16_t, sizeof lanes / 2>(lanes) >> (16 - bits);
}

// Products of four and of six bits fit into 16 bits, and so do the sums of a few.
template <class Shorts>
KRT_INLINE int32_t sumOfShorts(const Shorts& partial) {
  const auto pairs = krt_Vector<int32_t, sizeof partial / 4>(partial);
  return krt_sumOfLanes(krt_lowerHalves(pairs) + krt_upperHalves(pairs));
}

// Four codes to a word of 16 bits. Returns how many words it did; the rest is less than a vector.
template <class L>
KRT_INLINE int32_t sumNibbles(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int64_t& sum) {
  const int32_t words = a.size / 4;
  constexpr int32_t lanes = 2 * L::count;
  constexpr int32_t longest = 64 * lanes;  // 64 steps of four products of at most 64 fit an int16
  int32_t at = 0;
  while (words - at >= lanes) {
    const int32_t end = at + std::min(words - at, longest) / lanes * lanes;
    krt_Shorts<L> partial = {};
    for (; at < end; at += lanes) {
      const auto p = krt_load<krt_ShortBits<L>>(valuesOf<int16_t>(a) + at);
      const auto q = krt_load<krt_ShortBits<L>>(valuesOf<int16_t>(b) + at);
#pragma GCC unroll 4
      for (int32_t up = 0; up < 16; up += 4) partial += topCode<4>(p << up) * topCode<4>(q << up);
    }
    sum += sumOfShorts(partial);
  }
  return at;
}

// Eight codes of six bits, from the one numbered `first` on. Each lies within two neighbouring
// bytes: these go into a lane of 16 bits, and a multiplication shifts the code to the top.
template <int32_t first, size_t... i>
KRT_INLINE auto sixBitCodes(const uint8_t* codes, std::index_sequence<i...>) {
  using ShortBits = krt_Vector<uint16_t, 8>;
  constexpr ShortBits toTop = {1024, 16, 64, 256, 1024, 16, 64, 256};
  const auto bytes = krt_load<krt_Vector<uint8_t, 16>>(codes);
  const auto pairs = __builtin_shufflevector(bytes, bytes, (first + i / 2) * 6 / 8 + i % 2 ...);
  return topCode<6>(ShortBits(pairs) * toTop);
}

// Six-bit codes, 16 to six words. It loads 16 bytes for every 12, and stops before a load would
// pass the end. Returns how many words it did.
KRT_INLINE int32_t sumSixBits(const kvc_PackedCodes& a, const kvc_PackedCodes& b, int64_t& sum) {
  constexpr int32_t longest = 15;  // 15 steps of two products of at most 1024 fit an int16
  constexpr auto places = std::make_index_sequence<16>();
  const auto* x = valuesOf<uint8_t>(a);
  const auto* y = valuesOf<uint8_t>(b);
  const int64_t readable = (std::min(a.wordCount, b.wordCount) * 2 - 4) / 12;
  const int32_t groups = int32_t(std::clamp<int64_t>(readable, 0, a.size / 16));
  for (int32_t done = 0; done < groups;) {
    const int32_t run = std::min(groups - done, longest);
    krt_Vector<int16_t, 8> partial = {};
    for (int32_t i = 0; i < run; ++i, x += 12, y += 12)
      partial += sixBitCodes<0>(x, places) * sixBitCodes<0>(y, places) +
                 sixBitCodes<8>(x, places) * sixBitCodes<8>(y, places);
    sum += sumOfShorts(partial);
    done += run;
  }
  return groups * 6;
}

int64_t sumRounded(const Short* a, const Short* b, int32_t count) {
  return krt_wide([=] {
    constexpr int32_t longest = 4096;  // its sum fits into 32 bits
    int64_t total = 0;
    for (int64_t start = 0; start < count; start += longest) {
      const int64_t end = std::min<int64_t>(start + longest, count);
      int32_t sum = 0;
      for (int64_t i = start; i < end; ++i) sum += (int32_t(a[i]) * b[i] + 2048) >> 12;
      total += sum;
    }
    return total;
  });
}

// The codes that follow the first `words` words. A code must begin there.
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
    const int32_t done = krt_wide<krt_SSSE3, krt_AVX2>(
        [&]<class L>(L) { return a.bits == 4 ? sumNibbles<L>(a, b, sum) : sumSixBits(a, b, sum); });
    const int64_t rest = sumBlocks<int8_t>(from(a, done), from(b, done), kts_sumBytes);
    return (sum << (20 - 2 * a.bits)) + (rest << 4);
  }
  if (a.bits <= 8 && b.bits <= 8) return sumBlocks<int8_t>(a, b, kts_sumBytes) << 4;
  return sumBlocks<int16_t>(a, b, sumRounded);
}

kvc_PackedProbe::kvc_PackedProbe(const kvc_PackedCodes& codes) : codes_(codes) {
  if (codes.bits != 8 || codes.size > 1 << 16) return;  // longer sums need more than 32 bits
  widened_.setSize(codes.size);
  std::copy_n(valuesOf<int8_t>(codes), codes.size, widened_.data());
}

int64_t kvc_PackedProbe::product(const kvc_PackedCodes& other) const {
  if (widened_.size() == 0 || other.bits != 8) return kvc_packedProduct(codes_, other);
  const int32_t sum = krt_wide<krt_SSE42, krt_AVX2, krt_AVX512>(
      [a = widened_.data(), b = valuesOf<int8_t>(other), size = other.size] {
        int32_t sum = 0;
        for (int32_t i = 0; i < size; ++i) sum += a[i] * b[i];
        return sum;
      });
  return int64_t(sum) << 4;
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
