#include "cue/cluster/clustering.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kvc_Clusterer, kbs_Object);
KBS_ABSTRACT_CLASS(kvc_ClusterRelator, kbs_Object);

bool kvc_Clusterer::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

bool kvc_ClusterRelator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}
