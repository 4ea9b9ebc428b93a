#include "tensor/scalar_map.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kts_ScalarMap, kbs_Object);
KBS_ABSTRACT_CLASS(kts_ScalarRelation, kbs_Object);
KBS_ABSTRACT_CLASS(kts_ScalarOperator, kbs_Object);

bool kts_ScalarMap::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool kts_ScalarRelation::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool kts_ScalarOperator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}
