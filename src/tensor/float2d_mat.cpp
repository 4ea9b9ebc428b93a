#include "tensor/float2d_mat.h"

#include "kernel/runtime/object_class.h"
#include "tensor/tuple_io.h"

KBS_CLASS(kts_Float2DMat, kts_VectorMap2D);

kts_Float2DMat& kts_Float2DMat::invert() {
  const float d = det();
  if (d == 0) return *this = kts_Float2DMat();
  const float r = 1 / d;
  return *this = kts_Float2DMat(yy * r, -xy * r, -yx * r, xx * r);
}

kts_Float2DMat& kts_Float2DMat::initRotation(float angle) {
  const float c = float(std::cos(double(angle)));
  const float s = float(std::sin(double(angle)));
  return *this = kts_Float2DMat(c, -s, s, c);
}

ksm_OutStream& kts_Float2DMat::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  using Row = kts_RowIo<const float, 2>;
  return kts_writeTuple(out, Row{{&xx, &xy}}, Row{{&yx, &yy}});
}

ksm_InStream& kts_Float2DMat::read(ksm_InStream& in) {
  kbs_Object::read(in);
  kts_RowIo<float, 2> rows[] = {{{&xx, &xy}}, {{&yx, &yy}}};
  return kts_readTuple(in, rows[0], rows[1]);
}
