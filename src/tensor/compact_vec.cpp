#include "tensor/compact_vec.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"
#include "tensor/packed_codes.h"

KBS_CLASS(kts_CompactVec, kbs_Object);

kts_CompactVec::kts_CompactVec(const kts_FloatVec& values, int32_t bits) : bits_(bits) {
  quantise(values);
}

void kts_CompactVec::quantise(const kts_FloatVec& values) {
  bwdFactor_ = kts_packValues(values, bits_, dataArr_);
  size_ = values.size();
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
