#include "tensor/float2d_vec.h"

#include <numbers>

#include "kernel/runtime/class_id.h"
#include "tensor/tuple_io.h"

float kts_Float2DVec::angle(const kts_Float2DVec& other) const {
  const float lengths = float(std::sqrt(sqrNorm() * other.sqrNorm()));
  if (lengths == 0) return 0;
  const double cosine = double(*this * other) / lengths;
  const float size = cosine > 1    ? 0
                     : cosine < -1 ? std::numbers::pi_v<float>
                                   : float(std::acos(cosine));
  return x * other.y - y * other.x < 0 ? -size : size;
}

const kbs_ClassId& kts_Float2DVec::classId() const { return kbs_classByName("kts_Float2DVec"); }
ksm_OutStream& kts_Float2DVec::write(ksm_OutStream& out) const { return kts_writeTuple(out, x, y); }
ksm_InStream& kts_Float2DVec::read(ksm_InStream& in) { return kts_readTuple(in, x, y); }
