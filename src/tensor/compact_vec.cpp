#include "tensor/compact_vec.h"

#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_CLASS(kts_CompactVec, kbs_Object);

kts_CompactVec::kts_CompactVec(const kts_FloatVec& values, int32_t bits) : bits_(bits) {
  quantise(values);
}

void kts_CompactVec::quantise(const kts_FloatVec& values) {
  krt_require(bits_ >= 2 && bits_ <= 16);
  const float largest = std::max(values.max(), -values.min());
  const int32_t steps = (1 << (bits_ - 1)) - 1;
  const float scale = largest > 0 ? float(steps) / largest : 1;
  size_ = values.size();
  bwdFactor_ = largest / float(steps << (16 - bits_));
  dataArr_.setSize(int32_t((int64_t(bits_) * size_ >> 4) + 1));

  uint32_t pending = 0;
  int32_t pendingBits = 0;
  int16_t* word = dataArr_.data();
  for (const float value : values) {
    const uint32_t field = uint32_t(krt_roundToInt32(scale * value)) & ((1u << bits_) - 1);
    pending |= field << pendingBits;
    pendingBits += bits_;
    if (pendingBits >= 16) {
      *word++ = int16_t(pending);
      pending >>= 16;
      pendingBits -= 16;
    }
  }
  *word = int16_t(pending);
}

kbs_Object& kts_CompactVec::copy(const kbs_Object& other) {
  const auto* values = kbs_maybe<kts_FloatVec>(&other);
  if (!values) return kbs_ObjectImpl::copy(other);
  quantise(*values);
  return *this;
}

bool kts_CompactVec::operator==(const kbs_Object& other) const {
  const auto* vec = kbs_maybe<kts_CompactVec>(&other);
  return vec && size_ == vec->size_ && bits_ == vec->bits_ && bwdFactor_ == vec->bwdFactor_ &&
         dataArr_ == vec->dataArr_;
}

void kts_CompactVec::clear() {
  dataArr_.clear();
  size_ = 0;
}

void kts_CompactVec::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("size =       ", size_);
  io("bits =       ", bits_);
  io("bwd factor = ", bwdFactor_);
  io("data arr =   ", dataArr_);
  if (io.reading())
    krt_require(size_ >= 0 && bits_ >= 2 && bits_ <= 16 &&
                int64_t(dataArr_.size()) * 16 >= int64_t(bits_) * size_);
}
