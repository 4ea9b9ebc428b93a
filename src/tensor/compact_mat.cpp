#include "tensor/compact_mat.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float_alt.h"
#include "tensor/sparse_mat.h"

KBS_CLASS(kts_CompactMat, kts_VectorMap);
KBS_CLASS(kts_CompactAlt, kts_VectorMap);

void kts_CompactMat::requireFit() const {
  krt_require(width >= 0 && height >= 0 && offsArr.size() >= height);
  for (int32_t i = 0; i < height; ++i) {
    const auto& row = vecArr.elementAs<kts_CompactVec>(i);
    krt_require(offsArr[i] >= 0 && offsArr[i] <= width - row.size());
  }
}

void kts_CompactMat::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  if (&in == &out) return map(kts_FloatVec(in), out);
  krt_require(in.size() == width);
  requireFit();
  out.setSize(height);
  for (int32_t i = 0; i < height; ++i)
    out[i] = static_cast<const kts_CompactVec*>(vecArr.element(i))->dot(in.data() + offsArr[i]);
}

void kts_CompactMat::expand(kbs_Object& target) const {
  requireFit();
  kts_SparseMat sparse;
  sparse.init(width, height);
  sparse.offsArr = offsArr;
  for (int32_t i = 0; i < height; ++i) sparse.vecArr[i].copy(*vecArr.element(i));
  target.copy(sparse);
}

void kts_CompactMat::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("width =    ", width);
  io("height =   ", height);
  io("vec arr =  ", vecArr);
  io("offs arr = ", offsArr);
}

void kts_CompactAlt::expand(kts_FloatAlt& target) const {
  target.vec = vec;
  mat.expand(target.mat);
}

void kts_CompactAlt::fields(kbs_FieldIo& io) { altFields(io); }
