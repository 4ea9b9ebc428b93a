// The bodies of qbf_LaneFeature. Only sources include this, each for its own classes.
#pragma once

#include <algorithm>

#include "bitfeature/feature/bit_arithmetic.h"
#include "bitfeature/feature/lane_feature.h"
#include "kernel/basic/int_utils.h"
#include "kernel/runtime/object_class.h"

// The column words of as many windows as a Word has lanes.
template <class Word>
class qbf_Columns {
 public:
  qbf_Columns(const uint32_t* words, int32_t stride) : words_(words), stride_(stride) {}

  KRT_INLINE Word operator[](int32_t column) const {
    return krt_load<Word>(words_ + column * stride_);
  }
  KRT_INLINE qbf_Columns from(int32_t column) const {
    return {words_ + column * stride_, int32_t(stride_)};
  }

 private:
  const uint32_t* words_;
  ptrdiff_t stride_;
};

// Evaluation trusts the lengths of a model's arrays, so reading checks them. Longer ones are fine.
template <class T>
void qbf_requireLength(const krt_TmplArr<T>& array, int64_t length) {
  krt_require(array.size() >= length);
}

template <class Self, class Base>
float qbf_LaneFeature<Self, Base>::activity(const uint32_t* words) const {
  const Self* self = static_cast<const Self*>(this);
  return krt_wide<krt_SSE42>(
      [=]() KRT_INLINE_LAMBDA { return self->score(qbf_Columns<uint32_t>(words, 1)); });
}

template <class Self, class Base>
void qbf_LaneFeature<Self, Base>::activities(const qbf_Windows& windows, float* out) const {
  const Self* self = static_cast<const Self*>(this);
  krt_wide<krt_AVX2, krt_AVX512>([=]<class L>(L) KRT_INLINE_LAMBDA {
    for (int32_t first = 0; first < windows.count; first += L::count) {
      const typename L::Floats scores =
          self->score(qbf_Columns<typename L::Bits>(windows.words + first, windows.columnStride));
      if (windows.count - first >= L::count)
        krt_store(out + first, scores);
      else
        std::memcpy(out + first, &scores, size_t(windows.count - first) * sizeof(float));
    }
  });
}

#define QBF_FEATURE_CLASS(Self, Base) \
  KBS_CLASS(Self, Base);              \
  template class qbf_LaneFeature<Self, Base>
