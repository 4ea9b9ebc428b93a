/*
 * Gives relators their default behaviour: objects are scored by the cues' own methods, templates
 * by kvc_relateMem. The gallery default goes through the virtual relateMem, so a relator that
 * overrides only that method also gets matching gallery scores.
 */
#include "cue/relator.h"

#include "cue/cue.h"
#include "cue/gallery.h"
#include "cue/relate_mem.h"
#include "cue/template_form.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_collection.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_Relator, kbs_Object);
KBS_CLASS(kvc_ArrRelator, kbs_Object);

// Any kind of cue will do here; a relator that needs a certain class has to narrow both tests.
bool kvc_Relator::acceptsFirst(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kvc_Cue::descriptor());
}

bool kvc_Relator::acceptsSecond(const kbs_ClassId& cueClass) const {
  return cueClass.isKindOf(kvc_Cue::descriptor());
}

float kvc_Relator::relate(const kvc_Cue& a, const kvc_Cue& b) const { return a.similarity(b); }

float kvc_Relator::dispRelate(const kvc_Cue& a, const kvc_Cue& b, kts_Float2DVec& disp) const {
  return a.dispSimilarity(b, disp);
}

float kvc_Relator::relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                             int32_t bWords) const {
  return kvc_relateMem(a, aWords, b, bWords);
}

void kvc_Relator::relateGallery(const uint32_t* probe, const kvc_Gallery& gallery,
                                float* scores) const {
  kvc_forEachTemplate(probe, gallery, [&](uint32_t i, const uint32_t* tmpl, int32_t words) {
    scores[i] = relateMem(probe, kvc_wordsOf(probe), tmpl, words);
  });
}

void kvc_Relator::similarityVector(const kvc_Cue& a, const kvc_Cue& b, kbs_FloatArr& out) const {
  a.similarityVector(b, out);
}

// These values carry no meaning while usesImageStamp returns false, so a relator that turns it on
// must override them too.
uint32_t kvc_Relator::imageStamp(const kvc_Cue&) const { return 0; }
uint32_t kvc_Relator::imageStampMem(const uint32_t*, int32_t) const { return 0; }

void kvc_ArrRelator::relateArr(const kvc_Cue& probe, const kbs_ObjectCollection& cues,
                               kbs_FloatArr& scores) const {
  const int32_t size = cues.size();
  // Score i belongs to the cue at position i, and an empty collection leaves an empty array.
  scores.setSize(size);
  for (int32_t i = 0; i < size; ++i)
    scores[i] = probe.similarity(cues.elementAs<kvc_Cue>(cues.idAt(i)));
}

// There are no fields to compare, so the class alone decides.
bool kvc_ArrRelator::operator==(const kbs_Object& other) const {
  return other.isKindOf(descriptor());
}

void kvc_ArrRelator::fields(kbs_FieldIo& io) { io.bareVersion(100); }
