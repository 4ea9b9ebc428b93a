// Lets any object travel where a cue is expected. It cannot be compared.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/object_ref.h"

class kvc_ObjectCue : public kbs_ObjectImpl<kvc_ObjectCue, kvc_Cue> {
 public:
  kbs_ObjectRef ref;

  void fields(kbs_FieldIo& io);
};
