#include "geometry/geometric_object.h"

#include "kernel/runtime/object_class.h"
#include "tensor/int_points.h"

void kge_Object2D::paint(const kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }
void kge_Object2D::paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const {
  paint(target, offset.x, offset.y);
}
KBS_ABSTRACT_CLASS(kge_Object2D, kbs_Object);

void kge_Object3D::paint(const kgr_Graphics&, int32_t, int32_t) const { krt_fatal(); }
void kge_Object3D::paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const {
  paint(target, offset.x, offset.y);
}
void kge_Object3D::fields(kbs_FieldIo& io) { io.valueVersion(100); }
KBS_ABSTRACT_CLASS(kge_Object3D, kbs_Object);
