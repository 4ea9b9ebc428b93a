/*
 * Registers the abstract flow type and compares flows by kind alone.
 */
#include "facerec/tracker/flow.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qtr_Flow, kbs_Object);

bool qtr_Flow::operator==(const kbs_Object& other) const {
  return other.isKindOf(qtr_Flow::descriptor());
}
