/*
 * Makes any two bit features equal, whatever their class or trained data.
 */
#include "bitfeature/feature/feature.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(qbf_Feature, kbs_Object);

bool qbf_Feature::operator==(const kbs_Object& other) const {
  return kbs_maybe<qbf_Feature>(&other) != nullptr;
}
