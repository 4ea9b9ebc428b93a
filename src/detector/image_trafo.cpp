/*
 * Supplies the defaults of an image transform: it reports every pair of classes as unsupported,
 * and transforming is fatal unless a subclass overrides it.
 */
#include "detector/image_trafo.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qde_ImageTrafo, kbs_Object);

bool qde_ImageTrafo::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool qde_ImageTrafo::canTransform(const kbs_ClassId&, const kbs_ClassId&) const { return false; }

void qde_ImageTrafo::transform(const kim_Image&, const kgp_SpatialGraph&, kim_Image&,
                               kgp_SpatialGraph*) {
  krt_fatal();
}
