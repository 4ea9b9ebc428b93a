#include "tensor/double_mat.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kts_DoubleVecArr, kts_DoubleVec);
KBS_CLASS(kts_DoubleMat, kts_DoubleVecArr);

bool kts_DoubleVecArr::operator==(const kbs_Object& other) const {
  const auto* vectors = kbs_maybe<kts_DoubleVecArr>(&other);
  return vectors && std::equal(begin(), end(), vectors->begin(), vectors->end(),
                               [](const kts_DoubleVec& a, const kts_DoubleVec& b) {
                                 return a.approxEqual(b);
                               });
}

ksm_OutStream& kts_DoubleVecArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  kbs_FieldIo io(out, kts_DoubleVecArr::descriptor());
  io.valueVersion(100);
  io.label("size = ");
  out.writeI32(size());
  io.text(" (\n");
  for (int32_t i = 0; i < size(); ++i) {
    if (i > 0) io.text(", \n");
    (*this)[i].write(out);
  }
  io.text(" )");
  return out;
}

ksm_InStream& kts_DoubleVecArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  kbs_FieldIo io(in, kts_DoubleVecArr::descriptor());
  io.valueVersion(100);
  readRows(in);
  return in;
}

void kts_DoubleVecArr::readRows(ksm_InStream& in) {
  kbs_readElements<kts_DoubleVec>(in, *this);
}

ksm_InStream& kts_DoubleMat::read(ksm_InStream& in) {
  if (kbs_ClassId::peek(in).id == descriptor().id) return kts_DoubleVecArr::read(in);
  readRows(in);
  return in;
}
