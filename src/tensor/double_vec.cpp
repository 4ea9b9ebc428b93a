#include "tensor/double_vec.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/complex_vec.h"
#include "tensor/float_vec.h"

KBS_CLASS(kts_DoubleVec, kbs_DoubleArr);

kbs_Object& kts_DoubleVec::copy(const kbs_Object& other) {
  // A plain array is no vector; among vectors the base knows how to convert.
  krt_require(other.isKindOf(descriptor()) || other.isKindOf(kts_FloatVec::descriptor()) ||
              other.isKindOf(kts_ComplexVec::descriptor()) ||
              other.isKindOf(kts_AbsPhaseVec::descriptor()));
  return kbs_DoubleArr::copy(other);
}

kts_DoubleVec& kts_DoubleVec::normalize() {
  const double length = std::sqrt(kbs_dotProductDouble(data(), data(), size()));
  if (length == 0) return *this;
  const double factor = 1 / length;
  for (double& v : *this) v *= factor;
  return *this;
}
