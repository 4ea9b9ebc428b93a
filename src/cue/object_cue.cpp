#include "cue/object_cue.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_ObjectCue, kvc_Cue);

void kvc_ObjectCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("obj ref = ", ref);
}
