#include "cue/composite/twin_cue.h"

#include <initializer_list>

#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_TwinCue, kvc_Cue);

float qfh_TwinCue::similarity(const kvc_Cue& otherCue) const {
  const auto& other = kbs_as<qfh_TwinCue>(otherCue);
  const float score = first.as<kvc_Cue>().similarity(other.first.as<kvc_Cue>());
  if (!second) return score;
  return 0.5f * (score + second.as<kvc_Cue>().similarity(other.second.as<kvc_Cue>()));
}

int32_t qfh_TwinCue::memSize() const {
  int64_t words = headerWords + 1;
  for (const kbs_ObjectRef* half : {&first, &second})
    words += *half ? half->as<kvc_Cue>().memSize() : 1;
  return kvc_templateWords(words);
}

int32_t qfh_TwinCue::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  buffer[0] = uint32_t(words) * 4;
  buffer[1] = descriptor().id;
  uint32_t sum = buffer[0] + buffer[1];
  int32_t at = headerWords;
  for (const kbs_ObjectRef* half : {&first, &second}) {
    if (*half) {
      at += half->as<kvc_Cue>().memWrite(buffer + at, maxWords - at);
      sum += 0xFFFFFFFFu;  // what the words of every template add up to
    } else {
      buffer[at++] = 0;
    }
  }
  buffer[words - 1] = ~sum;
  return words;
}

void qfh_TwinCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cue 1 ref = ", first);
  io("cue 2 ref = ", second);
}
