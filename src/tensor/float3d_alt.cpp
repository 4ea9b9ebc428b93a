#include "tensor/float3d_alt.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kts_Float3DAlt, kts_VectorMap3D);

kts_Float3DAlt& kts_Float3DAlt::operator=(const kts_Float2DAlt& map) {
  const kts_Float2DMat& m = map.mat;
  return set(kts_Float3DVec(map.vec), {m.xx, m.xy, 0, m.yx, m.yy, 0, 0, 0, 1});
}

kbs_Object& kts_Float3DAlt::copy(const kbs_Object& other) {
  if (const auto* map = kbs_maybe<kts_Float2DAlt>(&other)) return *this = *map;
  return *this = kbs_as<kts_Float3DAlt>(other);
}

void kts_Float3DAlt::fields(kbs_FieldIo& io) {
  // Hand-written files may give a scaling: a centre that stays, and the factor.
  if (io.reading() && io.isText() && io.in().peekKeyword("center")) {
    kts_Float3DVec centre;
    float scale = 0;
    io("center = ", centre);
    io("scale = ", scale);
    initScale(scale, centre);
    return;
  }
  io("mat = ", mat);
  io("vec = ", vec);
}
