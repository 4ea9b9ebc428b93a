#include "tensor/float3d_arrs.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kts_Float3DVecArr, kbs_Object);
KBS_CLASS(kts_Float3DMatArr, kbs_Object);

ksm_OutStream& kts_Float3DVecArr::write(ksm_OutStream& out) const {
  kbs_ValueArr::write(out);
  if (out.isText()) out.writeText("\n");
  return out;
}

ksm_OutStream& kts_Float3DMatArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  const char* lineEnd = out.isText() ? "\n" : "";
  if (out.isText()) out.writeText("size = ");
  out.writeI32(size());
  out.writeText(lineEnd);
  for (const kts_Float3DMat& matrix : *this) matrix.write(out).writeText(lineEnd);
  return out;
}

ksm_InStream& kts_Float3DMatArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  if (in.isText()) in.expectKeyword("size =");
  setSize(in.readCount(9 * sizeof(float)));
  for (kts_Float3DMat& matrix : *this) matrix.read(in);
  return in;
}
