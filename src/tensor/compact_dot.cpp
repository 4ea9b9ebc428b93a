// Dot products of packed vectors. With 8 and 16 bits the words are, in memory, plain arrays of the
// values; other widths are unpacked 64 values at a time. The sum of two packed vectors is an exact
// integer, so its terms may be added in any order; the sum with floats runs in theirs.
#include <algorithm>

#include "kernel/runtime/wide.h"
#include "tensor/compact_vec.h"
#include "tensor/float_vec.h"
#include "tensor/packed_codes.h"

namespace {

constexpr int32_t blockSize = kts_PackedBlocks::blockSize;

kts_PackedBlocks blocksOf(const kts_CompactVec& vec) {
  return {vec.dataArr().data(), vec.dataArr().size(), vec.bits()};
}

KRT_WIDE int64_t sumBytes(const int8_t* a, const int8_t* b, int32_t n) {
  int64_t total = 0;
  while (n > 0) {
    const int32_t part = std::min(n, 1 << 16);  // its sum fits into 32 bits
    int32_t sum = 0;
    for (int32_t i = 0; i < part; ++i) sum += int16_t(a[i]) * int16_t(b[i]);
    total += sum;
    a += part, b += part, n -= part;
  }
  return total;
}

KRT_WIDE int64_t sumShorts(const int16_t* a, const int16_t* b, int32_t n) {
  int64_t sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += int32_t(a[i]) * b[i];
  return sum;
}

int32_t sumNarrowBlock(const int16_t* a, const int16_t* b, int32_t n) {
  int32_t sum = 0;
  for (int32_t i = 0; i < n; ++i) sum += int32_t(a[i]) * b[i];
  return sum;
}

int64_t sumBlocks(const kts_CompactVec& a, const kts_CompactVec& b) {
  const bool narrow = a.bits() + b.bits() <= 26;  // 64 products fit into 32 bits
  kts_PackedBlocks blocksA = blocksOf(a), blocksB = blocksOf(b);
  int64_t sum = 0;
  for (int32_t left = a.size(); left > 0; left -= blockSize) {
    const int32_t n = std::min(left, blockSize);
    const int16_t* x = blocksA.next();
    const int16_t* y = blocksB.next();
    sum += narrow ? sumNarrowBlock(x, y, n) : sumShorts(x, y, n);
  }
  return sum;
}

template <class T>
const T* valuesOf(const kts_CompactVec& vec) {
  return reinterpret_cast<const T*>(vec.dataArr().data());
}

int64_t integerDot(const kts_CompactVec& a, const kts_CompactVec& b) {
  if (a.bits() == 8 && b.bits() == 8)
    return sumBytes(valuesOf<int8_t>(a), valuesOf<int8_t>(b), a.size());
  if (a.bits() == 16 && b.bits() == 16)
    return sumShorts(valuesOf<int16_t>(a), valuesOf<int16_t>(b), a.size());
  return sumBlocks(a, b);
}

}  // namespace

float kts_CompactVec::dot(const kts_CompactVec& other) const {
  krt_require(size_ == other.size_);
  // The factors belong to values at the top of 16 bits.
  const double sum = double(integerDot(*this, other)) * double(1ll << (32 - bits_ - other.bits_));
  return float(sum * bwdFactor_ * other.bwdFactor_);
}

float kts_CompactVec::dot(const float* x) const {
  kts_PackedBlocks blocks = blocksOf(*this);
  double sum = 0;
  for (int32_t done = 0; done < size_; done += blockSize) {
    const int16_t* values = blocks.next();
    const int32_t n = std::min(size_ - done, blockSize);
    float products[blockSize];
    for (int32_t i = 0; i < n; ++i)
      products[i] = float(values[i] * (1 << (16 - bits_))) * x[done + i];
    for (int32_t i = 0; i < n; ++i) sum += products[i];
  }
  return float(sum * bwdFactor_);
}

void kts_CompactVec::toFloatVec(kts_FloatVec& out) const {
  kts_PackedBlocks blocks = blocksOf(*this);
  out.setSize(size_);
  for (int32_t done = 0; done < size_; done += blockSize) {
    const int16_t* values = blocks.next();
    const int32_t n = std::min(size_ - done, blockSize);
    for (int32_t i = 0; i < n; ++i)
      out[done + i] = float(values[i] * (1 << (16 - bits_))) * bwdFactor_;
  }
}
