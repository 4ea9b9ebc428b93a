/*
 * Equality here looks at the kind of the other object, not its content, so parameters that differ
 * don't make two maps unequal.
 */
#include "tensor/scalar_map.h"

#include "kernel/runtime/object_class.h"
#include "tensor/float_vec.h"

KBS_ABSTRACT_CLASS(kts_ScalarMap, kbs_Object);
KBS_ABSTRACT_CLASS(kts_ScalarRelation, kbs_Object);
KBS_ABSTRACT_CLASS(kts_ScalarOperator, kbs_Object);

bool kts_ScalarMap::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool kts_ScalarRelation::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kts_ScalarRelation::relations(const kts_FloatVec& x, const kts_FloatVec* ys, int32_t count,
                                   float* out) const {
  // One virtual call for each vector; with a count of 0 nothing is written to out.
  for (int32_t i = 0; i < count; ++i) out[i] = relation(x, ys[i]);
}

bool kts_ScalarOperator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}
