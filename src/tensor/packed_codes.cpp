/*
 * Packs floats into signed fields of a fixed width and brings them back for fast integer sums.
 * kts_packValues scales, rounds and joins the fields to 16-bit words. kts_PackedBlocks chooses an
 * unpacker for the width once, and each call of next continues where the last one stopped. All
 * unpackers work on groups of 16 fields, because 16 fields of B bits fill exactly B words.
 * kts_sumBytes multiplies two arrays of bytes and adds up the products.
 */
#include "tensor/packed_codes.h"

#include <cstring>
#include <type_traits>
#include <utility>

#include "kernel/basic/float_arr.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/runtime/convert.h"
#include "kernel/runtime/wide.h"

float kts_packValues(const kbs_FloatArr& values, int32_t bits, kbs_ShortArr& words) {
  krt_require(bits >= 2 && bits <= 16);
  const float largest = std::max(values.max(), -values.min());
  // The range is symmetric, so the lowest code stays unused. With 4 bits and a largest magnitude
  // of 2, steps is 7 and scale 3.5: the value -2 becomes -7, stored as the field 9.
  const int32_t steps = (1 << (bits - 1)) - 1;
  const float scale = largest > 0 ? float(steps) / largest : 1;
  // The extra word takes the last write below, which happens even when no bits are left over: four
  // fields of 4 bits give two words, the second 0.
  words.setSize(int32_t((int64_t(bits) * values.size() >> 4) + 1));

  uint32_t pending = 0;
  int32_t pendingBits = 0;
  int16_t* word = words.data();
  for (const float value : values) {
    const uint32_t field = uint32_t(krt_roundToInt32(scale * value)) & ((1u << bits) - 1);
    pending |= field << pendingBits;
    pendingBits += bits;
    // At most 15 bits wait before a field is added, so 31 bits are the maximum here, and taking
    // out one word is enough.
    if (pendingBits >= 16) {
      *word++ = int16_t(pending);
      pending >>= 16;
      pendingBits -= 16;
    }
  }
  *word = int16_t(pending);
  // In the example above this is 2 / (7 << 12), and the unpacked -7 << 12 times it gives -2 again.
  return largest / float(steps << (16 - bits));
}

namespace {

constexpr int32_t overread = 4;  // words that unpacking may touch behind a group

// Moves 8 fields of B bits to the tops of 8 bytes: halves apart, then pairs, then single fields.
template <int B>
void unpackEight(const uint8_t* bytes, int8_t* out) {
  const auto low = [](int bits) { return (uint64_t(1) << bits) - 1; };
  uint64_t x;
  std::memcpy(&x, bytes, 8);
  // The masks also cut off what was read behind the 8 fields. With B = 3, field 5 starts at bit
  // 15, moves to 35 and then to 40, and the last shift puts it at bits 45 to 47, the top of byte
  // 5.
  x = (x & low(4 * B)) | (x >> (4 * B) & low(4 * B)) << 32;
  const uint64_t pairs = low(2 * B) * 0x0000000100000001;
  x = (x & pairs) | (x & pairs << (2 * B)) << (16 - 2 * B);
  const uint64_t fields = low(B) * 0x0001000100010001;
  x = (x & fields) | (x & fields << B) << (8 - B);
  x <<= 8 - B;
  std::memcpy(out, &x, 8);
}

template <int B>
void unpackBytes(const kts_PackedWord* words, int32_t groups, int8_t* out) {
  const uint8_t* bytes = reinterpret_cast<const uint8_t*>(words);
  // Eight fields take B bytes but 8 are read, so the last step reaches 8 - B bytes past the group:
  // 6 bytes, or 3 words, at B = 2, which overread covers.
  for (int32_t i = 0; i < 2 * groups; ++i) unpackEight<B>(bytes + i * B, out + i * 8);
}

// Field I of 16 fields that take B words.
template <int B, size_t I>
int16_t field(const kts_PackedWord* words) {
  constexpr int first = int(I) * B / 16;
  constexpr int shift = int(I) * B % 16;
  uint32_t window = words[first];
  // Only a field that crosses a word border needs the next word, so the last field of a group
  // never reads past it. Field 5 of 6 bits starts at bit 14 of word 1 and takes 4 bits from word
  // 2. The cast then drops the higher neighbours.
  if constexpr (shift + B > 16) window |= uint32_t(words[first + 1]) << 16;
  return int16_t(window >> shift << (16 - B));
}

template <int B, size_t... I>
void unpackGroup(const kts_PackedWord* words, int16_t* out, std::index_sequence<I...>) {
  ((out[I] = field<B, I>(words)), ...);
}

template <int B>
void unpackShorts(const kts_PackedWord* words, int32_t groups, int16_t* out) {
  for (int32_t i = 0; i < groups; ++i)
    unpackGroup<B>(words + i * B, out + i * 16, std::make_index_sequence<16>());
}

template <class Value>
using Unpack = void (*)(const kts_PackedWord* words, int32_t groups, Value* out);

// By width, from 2 bits on.
constexpr Unpack<int8_t> byteUnpackers[] = {unpackBytes<2>, unpackBytes<3>, unpackBytes<4>,
                                            unpackBytes<5>, unpackBytes<6>, unpackBytes<7>,
                                            unpackBytes<8>};
constexpr Unpack<int16_t> shortUnpackers[] = {
    unpackShorts<2>,  unpackShorts<3>,  unpackShorts<4>,  unpackShorts<5>,  unpackShorts<6>,
    unpackShorts<7>,  unpackShorts<8>,  unpackShorts<9>,  unpackShorts<10>, unpackShorts<11>,
    unpackShorts<12>, unpackShorts<13>, unpackShorts<14>, unpackShorts<15>, unpackShorts<16>};

template <class Value>
Unpack<Value> unpacker(int32_t bits) {
  // The width must lie within the tables: 2 to 8 for bytes, 2 to 16 for shorts.
  if constexpr (std::is_same_v<Value, int8_t>)
    return byteUnpackers[bits - 2];
  else
    return shortUnpackers[bits - 2];
}

}  // namespace

template <class Value>
kts_PackedBlocks<Value>::kts_PackedBlocks(const void* words, int64_t wordCount, int32_t bits)
    : unpack_(unpacker<Value>(bits)),
      bits_(bits),
      words_(static_cast<const kts_PackedWord*>(words)),
      end_(words_ + wordCount) {}

template <class Value>
const Value* kts_PackedBlocks<Value>::next(int32_t n) {
  // Whole groups are unpacked and passed over, so n may be other than a multiple of 16 only at the
  // end: n = 20 consumes two groups. The values lie in the object's own buffer, which the next
  // call overwrites.
  const int32_t groups = (n + 15) / 16;
  const int64_t used = std::min<int64_t>(groups * bits_, end_ - words_);
  if (end_ - words_ >= groups * bits_ + overread) {
    unpack_(words_, groups, values_);
  } else {
    // Near the end the words are copied in front of zeros, which absorb the overread and make
    // missing fields 0. The largest block, 256 values of 16 bits, takes 256 words.
    kts_PackedWord padded[blockSize + overread] = {};
    std::copy_n(words_, used, padded);
    unpack_(padded, groups, values_);
  }
  words_ += used;
  return values_;
}

// The members are defined in this source file, so other files can link only against the two value
// types named here.
template class kts_PackedBlocks<int8_t>;
template class kts_PackedBlocks<int16_t>;

// Sums of short times short have an instruction of their own. So the bytes are taken in pairs, the
// lower and the upper ones get a sum each, and one factor keeps its place at the top of the short:
// else the compiler sees that the product is short too and takes a longer way.
KRT_INLINE static int64_t sumBytePairs(const int8_t* a, const int8_t* b, int32_t n) {
  int64_t total = 0;
  for (int32_t pairs = n / 2; pairs > 0;) {
    // A product is at most 32768 * 128 = 2^22 in magnitude, so 256 of them stay within 2^30.
    const int32_t part = std::min(pairs, 256);  // its sums fit into 32 bits
    int32_t lower = 0, upper = 0;
    for (int32_t i = 0; i < part; ++i) {
      int16_t x, y;
      std::memcpy(&x, a + 2 * i, 2);
      std::memcpy(&y, b + 2 * i, 2);
      const int16_t lowX = int16_t(x << 8), lowY = int16_t(int16_t(y << 8) >> 8);
      const int16_t highX = int16_t(x & ~0xff), highY = int16_t(y >> 8);
      lower += lowX * lowY;
      upper += highX * highY;
    }
    total += int64_t(lower) + upper;
    a += 2 * part, b += 2 * part, pairs -= part;
  }
  // Each product carries a factor of 256 from the byte kept at the top, so the division is exact:
  // 3 and -5 give 768 * -5 = -3840, then -15. The pointers now stand behind the pairs, at the odd
  // last byte.
  return total / 256 + (n % 2 ? *a * *b : 0);
}

int64_t kts_sumBytes(const int8_t* a, const int8_t* b, int32_t n) {
  return krt_wide([=] { return sumBytePairs(a, b, n); });
}
