/*
 * Passes comparisons on to the held cue, so the id has no part in a score. Only this side is
 * unwrapped: the other cue reaches the held one as it is.
 */
#include "cue/id_cue.h"

#include "cue/trafo.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_IdCue, kvc_Cue);

kbs_Object& kvc_IdCue::copy(const kbs_Object& other) {
  // Another kvc_IdCue is copied as a whole, not nested inside this one.
  if (other.isKindOf(descriptor())) return kbs_ObjectImpl::copy(other);
  cue.setClone(kbs_as<kvc_Cue>(other));
  return *this;
}

int32_t kvc_IdCue::formatId() const { return cue.as<kvc_Cue>().formatId(); }

float kvc_IdCue::similarity(const kvc_Cue& other) const {
  return cue.as<kvc_Cue>().similarity(other);
}

float kvc_IdCue::dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const {
  return cue.as<kvc_Cue>().dispSimilarity(other, disp);
}

krt_TmplPtr<kvc_Trafo> kvc_IdCue::newTrafo(kvc_TrafoKind kind) const {
  return cue.as<kvc_Cue>().newTrafo(kind);
}

void kvc_IdCue::fields(kbs_FieldIo& io) {
  io.version(100);
  io("id = ", id);
  io("cue collection ref = ", cue);
}
