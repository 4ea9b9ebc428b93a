#include "cue/cue.h"

#include "cue/trafo.h"
#include "kernel/runtime/object_class.h"

KBS_ABSTRACT_CLASS(kvc_Cue, kbs_Object);
KBS_ABSTRACT_CLASS(kvc_Trafo, kbs_Object);

int32_t kvc_Cue::memSize() const { krt_fatal(); }
int32_t kvc_Cue::memWrite(uint32_t*, int32_t) const { krt_fatal(); }
int32_t kvc_Cue::memRead(const uint32_t*, int32_t) { krt_fatal(); }
float kvc_Cue::similarity(const kvc_Cue&) const { krt_fatal(); }
float kvc_Cue::dispSimilarity(const kvc_Cue&, kts_Float2DVec&) const { krt_fatal(); }
void kvc_Cue::similarityVector(const kvc_Cue&, kbs_FloatArr&) const { krt_fatal(); }
krt_TmplPtr<kvc_Trafo> kvc_Cue::newTrafo(kvc_TrafoKind) const { return {}; }

krt_TmplPtr<kvc_Cue> kvc_Cue::create(const kbs_ClassId& cueClass) {
  krt_require(cueClass.isKindOf(descriptor()));
  return krt_adopt(static_cast<kvc_Cue*>(cueClass.createObject()));
}
