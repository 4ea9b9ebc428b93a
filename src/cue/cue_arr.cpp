#include "cue/cue_arr.h"

#include "cue/template_form.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_CueArr, kvc_CueCollection);

static constexpr int32_t headerWords = 4;

int32_t kvc_CueArr::memSize() const {
  int64_t words = headerWords;
  for (int32_t i = 0; i < size(); ++i) words += element(i).memSize();
  return kvc_templateWords(words);
}

int32_t kvc_CueArr::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  buffer[0] = uint32_t(words) * 4;
  buffer[1] = classId().id;
  buffer[2] = uint32_t(size());
  buffer[3] = ~(buffer[0] + buffer[1]);  // each element sums to -1, which their count cancels
  int32_t at = headerWords;
  for (int32_t i = 0; i < size(); ++i) at += element(i).memWrite(buffer + at, maxWords - at);
  return words;
}

int32_t kvc_CueArr::memRead(const uint32_t* buffer, int32_t words) {
  krt_NestingGuard nesting(krt_Nesting::objects, kvc_MAX_TEMPLATE_DEPTH);
  const kvc_TemplateReader form(buffer, words, headerWords);
  const int32_t count = int32_t(form[2]);
  krt_require(form.classId() == classId().id && count >= 0 &&
              count <= (form.words() - headerWords) / 2);

  elements.clear();
  int32_t at = headerWords;
  for (int32_t i = 0; i < count; ++i) {
    // Some cues give their length in words, not bytes, so memRead has to tell where each ends.
    const int32_t left = form.words() - at;
    krt_require(left >= 2);
    const krt_TmplPtr<kvc_Cue> cue = kvc_Cue::create(kbs_classById(form[at + 1]));
    const int32_t used = cue->memRead(form.from(at), left);
    krt_require(used >= 2 && used <= left);
    elements.appendEmpty().object = cue;
    at += used;
  }
  return form.words();
}

ksm_OutStream& kvc_CueArr::write(ksm_OutStream& out) const {
  kbs_Object::write(out);
  return elements.write(out);
}

ksm_InStream& kvc_CueArr::read(ksm_InStream& in) {
  kbs_Object::read(in);
  return elements.read(in);
}
