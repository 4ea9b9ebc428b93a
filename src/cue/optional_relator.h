// Many relators hold another one, or leave the comparison to the cues when a model names none.
#pragma once

#include "cue/cue.h"
#include "cue/relator.h"
#include "kernel/basic/object_ref.h"

inline float kvc_relateWith(const kbs_ObjectRef& relator, const kvc_Cue& a, const kvc_Cue& b) {
  return relator ? relator.as<kvc_Relator>().relate(a, b) : a.similarity(b);
}
