// Dot products of packed vectors. A value counts as if it stood at the top of 16 bits; one of up to
// 8 bits is handled as its upper byte. With 8 and 16 bits the words are, in memory, plain arrays of
// such values; other widths are unpacked a block at a time. The sum of two packed vectors is an
// exact integer, so its terms may be added in any order; the sum with floats runs in theirs.
#include <algorithm>

#include "kernel/runtime/wide.h"
#include "tensor/compact_vec.h"
#include "tensor/float_vec.h"
#include "tensor/packed_codes.h"

namespace {

constexpr int32_t blockSize = kts_PackedBlocks<int16_t>::blockSize;

template <class Value>
kts_PackedBlocks<Value> blocksOf(const kts_CompactVec& vec) {
  return {vec.dataArr().data(), vec.dataArr().size(), vec.bits()};
}

int64_t sumShorts(const int16_t* a, const int16_t* b, int32_t n) {
  return krt_wide([=] {
    int64_t sum = 0;
    for (int32_t i = 0; i < n; ++i) sum += int32_t(a[i]) * b[i];
    return sum;
  });
}

template <class Value>
int64_t sumBlocks(const kts_CompactVec& vecA, const kts_CompactVec& vecB,
                  int64_t (*sumProducts)(const Value*, const Value*, int32_t)) {
  auto a = blocksOf<Value>(vecA), b = blocksOf<Value>(vecB);
  int64_t sum = 0;
  for (int32_t size = vecA.size(); size > 0; size -= blockSize) {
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
    return kts_sumBytes(valuesOf<int8_t>(a), valuesOf<int8_t>(b), n) * ofUpperBytes;
  if (a.bits() == 16 && b.bits() == 16)
    return sumShorts(valuesOf<int16_t>(a), valuesOf<int16_t>(b), n);
  if (a.bits() <= 8 && b.bits() <= 8) return sumBlocks<int8_t>(a, b, kts_sumBytes) * ofUpperBytes;
  return sumBlocks<int16_t>(a, b, sumShorts);
}

}  // namespace

float kts_CompactVec::dot(const kts_CompactVec& other) const {
  krt_require(size_ == other.size_);
  return float(double(integerDot(*this, other)) * bwdFactor_ * other.bwdFactor_);
}

float kts_CompactVec::dot(const float* x) const {
  auto blocks = blocksOf<int16_t>(*this);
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
  auto blocks = blocksOf<int16_t>(*this);
  out.setSize(size_);
  for (int32_t done = 0; done < size_; done += blockSize) {
    const int32_t n = std::min(size_ - done, blockSize);
    const int16_t* values = blocks.next(n);
    for (int32_t i = 0; i < n; ++i) out[done + i] = float(values[i]) * bwdFactor_;
  }
}
