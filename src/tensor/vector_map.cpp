/*
 * Lets a concrete map supply only the two-argument map: the one-argument forms create the result,
 * pass it by reference and return it. Equality of vector maps goes by kind, not by parameters.
 */
#include "tensor/vector_map.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float2d_vec.h"
#include "tensor/float3d_vec.h"
#include "tensor/float_vec.h"

KBS_ABSTRACT_CLASS(kts_VectorMap, kbs_Object);
KBS_ABSTRACT_CLASS(kts_VectorMap2D, kbs_Object);
KBS_ABSTRACT_CLASS(kts_VectorMap3D, kbs_Object);

bool kts_VectorMap::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

kts_FloatVec kts_VectorMap::map(const kts_FloatVec& in) const {
  kts_FloatVec out;
  map(in, out);
  return out;
}

// Goes through the virtual mapVec, so an override of mapVec also changes this form.
kts_Float2DVec kts_VectorMap2D::map(const kts_Float2DVec& p) const { return mapVec(p); }

kts_Float2DVec kts_VectorMap2D::mapVec(const kts_Float2DVec& p) const {
  kts_Float2DVec out;
  map(p, out);
  return out;
}

void kts_VectorMap2D::mapRow(int32_t y, int32_t count, kts_Float2DVec* out) const {
  for (int32_t x = 0; x < count; ++x) map(kts_Float2DVec(float(x), float(y)), out[x]);
}

kts_Float3DVec kts_VectorMap3D::map(const kts_Float3DVec& p) const { return mapVec(p); }

kts_Float3DVec kts_VectorMap3D::mapVec(const kts_Float3DVec& p) const {
  kts_Float3DVec out;
  map(p, out);
  return out;
}
