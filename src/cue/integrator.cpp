/*
 * Registers both bases as abstract; settings compare by class alone, whatever values they hold.
 */
#include "cue/integrator.h"

#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kvc_Integrator, kbs_Object);
KBS_ABSTRACT_CLASS(kvc_GraphTrainParam, kbs_Object);

bool kvc_GraphTrainParam::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}
