#include "tensor/float2d_alt.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float3d_alt.h"

KBS_CLASS(kts_Float2DAlt, kts_VectorMap2D);

kts_Float2DAlt::kts_Float2DAlt(const kts_Float3DAlt& map) : kts_Float2DAlt(map.float2DAlt()) {}

kbs_Object& kts_Float2DAlt::copy(const kbs_Object& other) {
  if (const auto* map = kbs_maybe<kts_Float3DAlt>(&other)) return *this = map->float2DAlt();
  return *this = kbs_as<kts_Float2DAlt>(other);
}

void kts_Float2DAlt::fields(kbs_FieldIo& io) {
  io("mat = ", mat);
  io("vec = ", vec);
}
