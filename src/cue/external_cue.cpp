/*
 * Compares templates through bare pointers, which are unpacked from the cues just before a
 * function or relator is called. Scoring can go to the application, but image stamps come from the
 * inner relator alone.
 */
#include "cue/external_cue.h"

#include "cue/relate_mem.h"
#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_ExtCue, kvc_Cue);
KBS_CLASS(kvc_ExtRelator, kvc_Relator);

float kvc_ExtCue::similarity(const kvc_Cue& other) const {
  return kvc_relateTemplates(tmpl, kbs_as<kvc_ExtCue>(other).tmpl);
}

void kvc_ExtCue::fields(kbs_FieldIo& io) { io.bareVersion(100); }

float kvc_ExtRelator::relate(const kvc_Cue& a, const kvc_Cue& b) const {
  // Here the cues need not be kvc_ExtCue, since the first one's own similarity decides.
  if (!function && !inner) return a.similarity(b);
  const uint32_t* x = kbs_as<kvc_ExtCue>(a).tmpl;
  const uint32_t* y = kbs_as<kvc_ExtCue>(b).tmpl;
  // The function gets the pointers as they are: they may be handles that only it understands.
  if (function) return function(userData, x, y);
  return inner->relateMem(x, kvc_wordsOf(x), y, kvc_wordsOf(y));
}

// The answer depends on the inner relator even when the function does the scoring.
bool kvc_ExtRelator::usesImageStamp() const { return inner && inner->usesImageStamp(); }

uint32_t kvc_ExtRelator::imageStamp(const kvc_Cue& cue) const {
  // Without an inner relator the stamp is 0, and the cue's class is not checked.
  if (!inner) return 0;
  const uint32_t* tmpl = kbs_as<kvc_ExtCue>(cue).tmpl;
  return inner->imageStampMem(tmpl, kvc_wordsOf(tmpl));
}

uint32_t kvc_ExtRelator::imageStampMem(const uint32_t* tmpl, int32_t words) const {
  return inner ? inner->imageStampMem(tmpl, words) : 0;
}

void kvc_ExtRelator::fields(kbs_FieldIo& io) { io.bareVersion(100); }
