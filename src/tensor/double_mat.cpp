#include "tensor/double_mat.h"

#include "kernel/runtime/object_class.h"
#include "tensor/vector_rows.h"

KBS_CLASS(kts_DoubleVecArr, kts_DoubleVec);
KBS_CLASS(kts_DoubleMat, kts_DoubleVecArr);

bool kts_DoubleVecArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kts_DoubleVecArr>(&other);
  return array && kts_nearRows<kts_DoubleVec>(*this, *array);
}

ksm_OutStream& kts_DoubleVecArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  return kts_writeRows<kts_DoubleVec>(out, kts_DoubleVecArr::descriptor(), *this);
}

ksm_InStream& kts_DoubleVecArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  return kts_readVersionAndRows<kts_DoubleVec>(in, kts_DoubleVecArr::descriptor(), *this);
}

ksm_InStream& kts_DoubleMat::read(ksm_InStream& in) {
  if (kbs_ClassId::peek(in).id == descriptor().id)
    kts_DoubleVecArr::read(in);
  else
    kts_readRows<kts_DoubleVec>(in, *this);
  for (const kts_DoubleVec& row : *this) krt_require(row.size() == (*this)[0].size());
  return in;
}
