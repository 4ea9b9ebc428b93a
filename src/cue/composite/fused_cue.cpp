/*
 * Compares two fused cues by the plain mean of their parts' similarities, and writes the parts'
 * templates one after another behind a common header. The size is computed first, and writing
 * relies on each part filling as many words as it announced.
 */
#include "cue/composite/fused_cue.h"

#include "cue/template_form.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_FusedCue, kvc_Cue);

float qfr_FusedCue::similarity(const kvc_Cue& otherCue) const {
  const auto& other = kbs_as<qfr_FusedCue>(otherCue);
  const int32_t count = std::min(partCount(), other.partCount());
  if (count == 0) return 0;
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += part(i).similarity(other.part(i));
  return sum / float(count);
}

int32_t qfr_FusedCue::memSize() const {
  int64_t words = headerWords;
  for (int32_t i = 0; i < partCount(); ++i) words += part(i).memSize();
  return kvc_templateWords(words);
}

int32_t qfr_FusedCue::memWrite(uint32_t* buffer, int32_t maxWords) const {
  const int32_t words = memSize();
  krt_require(words <= maxWords);
  // Clears word 2, which is not set below.
  std::fill_n(buffer, words, 0);
  buffer[0] = uint32_t(words) * 4;
  buffer[1] = descriptor().id;
  buffer[partCountWord] = uint32_t(partCount());
  int32_t at = headerWords;
  // Parts of 10 and 12 words start at words 5 and 15.
  for (int32_t i = 0; i < partCount(); ++i) at += part(i).memWrite(buffer + at, maxWords - at);
  kvc_sealTemplate(buffer, words, checkWord);
  return words;
}

void qfr_FusedCue::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cue arr = ", cueArr);
}
