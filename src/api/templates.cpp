/*
 * Checks the application's templates and wraps each in a cue. Wrapping does not check their
 * contents, so callers run qmx_checkTemplates() first.
 */
#include "api/templates.h"

#include "cue/external_cue.h"
#include "cue/template_form.h"

void qmx_checkTemplates(const void* const* templates, uint32_t count) {
  krt_require(templates || count == 0);
  for (uint32_t i = 0; i < count; ++i) krt_require(kvc_checkTemplate(qmx_words(templates[i])));
}

krt_TmplPtr<kbs_ObjectArr> qmx_viewTemplates(const void* const* templates, uint32_t count) {
  // The array's size is an int32_t, so larger counts are refused.
  krt_require(count <= INT32_MAX && (templates || count == 0));
  const auto cues = krt_new<kbs_ObjectArr>();
  cues->setSize(int32_t(count));
  for (uint32_t i = 0; i < count; ++i)
    (*cues)[i].object = krt_new<kvc_ExtCue>(qmx_words(templates[i]));
  return cues;
}
