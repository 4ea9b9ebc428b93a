#include "tensor/float_vec_arr.h"

#include "kernel/runtime/object_class.h"
#include "tensor/vector_rows.h"

KBS_CLASS(kts_FloatVecArr, kts_VectorMap);

void kts_FloatVecArr::map(const kts_FloatVec&, kts_FloatVec&) const { krt_fatal(); }

bool kts_FloatVecArr::operator==(const kbs_Object& other) const {
  const auto* array = kbs_maybe<kts_FloatVecArr>(&other);
  return array && kts_nearRows<kts_FloatVec>(*this, *array);
}

ksm_OutStream& kts_FloatVecArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  return kts_writeRows<kts_FloatVec>(out, kts_FloatVecArr::descriptor(), *this);
}

ksm_InStream& kts_FloatVecArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  return kts_readVersionAndRows<kts_FloatVec>(in, kts_FloatVecArr::descriptor(), *this);
}
