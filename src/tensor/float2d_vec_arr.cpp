#include "tensor/float2d_vec_arr.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float3d_arrs.h"
#include "tensor/int_points.h"

KBS_CLASS(kts_Float2DVecArr, kbs_Object);

bool kts_Float2DVecArr::operator==(const kts_Float2DVecArr& other) const {
  return std::equal(begin(), end(), other.begin(), other.end());
}

kbs_Object& kts_Float2DVecArr::copy(const kbs_Object& other) {
  const auto convert = [](const auto& p) { return kts_Float2DVec(p); };
  if (const auto* points = kbs_maybe<kts_Float2DVecArr>(&other))
    *this = *points;
  else if (const auto* integers = kbs_maybe<kts_Int2DVecArr>(&other))
    convertFrom(*integers, convert);
  else
    convertFrom(kbs_as<kts_Float3DVecArr>(other), convert);
  return *this;
}

ksm_InStream& kts_Float2DVecArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  kbs_readElements<kts_Float2DVec>(in, *this, {.size = "size = "});
  return in;
}
