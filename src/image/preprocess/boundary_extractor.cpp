/*
 * Reads or writes one float after the version number 100; equality looks at the class alone and
 * ignores maxArcError.
 */
#include "image/preprocess/boundary_extractor.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_BoundaryExtractor, kbs_Object);

bool kim_BoundaryExtractor::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kim_BoundaryExtractor::fields(kbs_FieldIo& io) {
  io.valueVersion(100);
  io("max arc error = ", maxArcError);
}
