// Dot products of packed vectors. A value counts as if it stood at the top of 16 bits; one of up to
// 8 bits is handled as its upper byte. With 8 and 16 bits the words are, in memory, plain arrays of
// such values; other widths are unpacked a block at a time. The sum of two packed vectors is an
// exact integer, so its terms may be added in any order; the sum with floats runs in theirs.
#include <cstring>
#include <utility>

#include "kernel/runtime/wide.h"
#include "tensor/compact_vec.h"
#include "tensor/float_vec.h"

namespace {

constexpr int32_t blockSize = 256;
constexpr int32_t overread = 4;  // words that unpacking may touch behind a group

// Moves 8 fields of B bits to the tops of 8 bytes: halves apart, then pairs, then single fields.
template <int B>
void unpackEight(const uint8_t* bytes, int8_t* out) {
  const auto low = [](int bits) { return (uint64_t(1) << bits) - 1; };
  uint64_t x;
  std::memcpy(&x, bytes, 8);
  x = (x & low(4 * B)) | (x >> (4 * B) & low(4 * B)) << 32;
  const uint64_t pairs = low(2 * B) * 0x0000000100000001;
  x = (x & pairs) | (x & pairs << (2 * B)) << (16 - 2 * B);
  const uint64_t fields = low(B) * 0x0001000100010001;
  x = (x & fields) | (x & fields << B) << (8 - B);
  x <<= 8 - B;
  std::memcpy(out, &x, 8);
}

template <int B>
void unpackBytes(const uint16_t* words, int32_t groups, int8_t* out) {
  const uint8_t* bytes = reinterpret_cast<const uint8_t*>(words);
  for (int32_t i = 0; i < 2 * groups; ++i) unpackEight<B>(bytes + i * B, out + i * 8);
}

// Field I of 16 fields that take B words.
template <int B, size_t I>
int16_t field(const uint16_t* words) {
  constexpr int first = int(I) * B / 16;
  constexpr int shift = int(I) * B % 16;
  uint32_t window = words[first];
  if constexpr (shift + B > 16) window |= uint32_t(words[first + 1]) << 16;
  return int16_t(window >> shift << (16 - B));
}

template <int B, size_t... I>
void unpackGroup(const uint16_t* words, int16_t* out, std::index_sequence<I...>) {
  ((out[I] = field<B, I>(words)), ...);
}

template <int B>
void unpackShorts(const uint16_t* words, int32_t groups, int16_t* out) {
  for (int32_t i = 0; i < groups; ++i)
    unpackGroup<B>(words + i * B, out + i * 16, std::make_index_sequence<16>());
}

template <class Value>
using Unpack = void (*)(const uint16_t* words, int32_t groups, Value* out);

// By width, from 2 bits on.
constexpr Unpack<int8_t> byteUnpackers[] = {unpackBytes<2>, unpackBytes<3>, unpackBytes<4>,
                                            unpackBytes<5>, unpackBytes<6>, unpackBytes<7>,
                                            unpackBytes<8>};
constexpr Unpack<int16_t> shortUnpackers[] = {
    unpackShorts<2>,  unpackShorts<3>,  unpackShorts<4>,  unpackShorts<5>,  unpackShorts<6>,
    unpackShorts<7>,  unpackShorts<8>,  unpackShorts<9>,  unpackShorts<10>, unpackShorts<11>,
    unpackShorts<12>, unpackShorts<13>, unpackShorts<14>, unpackShorts<15>, unpackShorts<16>};

// Gives the values of a packed vector block by block.
template <class Value>
class Blocks {
 public:
  Blocks(const kts_CompactVec& vec, const Unpack<Value>* unpackers)
      : unpack_(unpackers[vec.bits() - 2]),
        bits_(vec.bits()),
        words_(reinterpret_cast<const uint16_t*>(vec.dataArr().data())),
        end_(words_ + vec.dataArr().size()) {}

  const Value* next(int32_t n) {
    const int32_t groups = (n + 15) / 16;
    const int64_t used = std::min<int64_t>(groups * bits_, end_ - words_);
    if (end_ - words_ >= groups * bits_ + overread) {
      unpack_(words_, groups, values_);
    } else {
      uint16_t padded[blockSize + overread] = {};
      std::copy_n(words_, used, padded);
      unpack_(padded, groups, values_);
    }
    words_ += used;
    return values_;
  }

 private:
  Unpack<Value> unpack_;
  int32_t bits_;
  const uint16_t* words_;
  const uint16_t* end_;
  Value values_[blockSize];
};

// Sums of short times short have an instruction of their own. So the bytes are taken in pairs, the
// lower and the upper ones get a sum each, and one factor keeps its place at the top of the short:
// else the compiler sees that the product is short too and takes a longer way.
KRT_WIDE int64_t sumBytes(const int8_t* a, const int8_t* b, int32_t n) {
  int64_t total = 0;
  for (int32_t pairs = n / 2; pairs > 0;) {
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
  return total / 256 + (n % 2 ? *a * *b : 0);
}

KRT_WIDE int64_t sumShorts(const int16_t* a, const int16_t* b, int32_t n) {
  int64_t sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += int32_t(a[i]) * b[i];
  return sum;
}

template <class Value>
int64_t sumBlocks(Blocks<Value> a, Blocks<Value> b, int32_t size,
                  int64_t (*sumProducts)(const Value*, const Value*, int32_t)) {
  int64_t sum = 0;
  for (; size > 0; size -= blockSize) {
    const int32_t n = std::min(size, blockSize);
    sum += sumProducts(a.next(n), b.next(n), n);
  }
  return sum;
}

template <class Value>
const Value* valuesOf(const kts_CompactVec& vec) {
  return reinterpret_cast<const Value*>(vec.dataArr().data());
}

int64_t integerDot(const kts_CompactVec& a, const kts_CompactVec& b) {
  constexpr int64_t ofUpperBytes = 1 << 16;
  const int32_t n = a.size();
  if (a.bits() == 8 && b.bits() == 8)
    return sumBytes(valuesOf<int8_t>(a), valuesOf<int8_t>(b), n) * ofUpperBytes;
  if (a.bits() == 16 && b.bits() == 16)
    return sumShorts(valuesOf<int16_t>(a), valuesOf<int16_t>(b), n);
  if (a.bits() <= 8 && b.bits() <= 8)
    return sumBlocks<int8_t>({a, byteUnpackers}, {b, byteUnpackers}, n, sumBytes) * ofUpperBytes;
  return sumBlocks<int16_t>({a, shortUnpackers}, {b, shortUnpackers}, n, sumShorts);
}

}  // namespace

float kts_CompactVec::dot(const kts_CompactVec& other) const {
  krt_require(size_ == other.size_);
  return float(double(integerDot(*this, other)) * bwdFactor_ * other.bwdFactor_);
}

float kts_CompactVec::dot(const float* x) const {
  Blocks<int16_t> blocks(*this, shortUnpackers);
  double sum = 0;
  for (int32_t done = 0; done < size_; done += blockSize) {
    const int32_t n = std::min(size_ - done, blockSize);
    const int16_t* values = blocks.next(n);
    float products[blockSize];
    for (int32_t i = 0; i < n; ++i) products[i] = float(values[i]) * x[done + i];
    for (int32_t i = 0; i < n; ++i) sum += products[i];
  }
  return float(sum * bwdFactor_);
}

void kts_CompactVec::toFloatVec(kts_FloatVec& out) const {
  Blocks<int16_t> blocks(*this, shortUnpackers);
  out.setSize(size_);
  for (int32_t done = 0; done < size_; done += blockSize) {
    const int32_t n = std::min(size_ - done, blockSize);
    const int16_t* values = blocks.next(n);
    for (int32_t i = 0; i < n; ++i) out[done + i] = float(values[i]) * bwdFactor_;
  }
}
