/*
 * Computes, checks and completes the word sum that reveals damaged templates.
 */
#include "cue/template_form.h"

#include "kernel/runtime/wide.h"

uint32_t kvc_wordSum(const uint32_t* words, int32_t count) {
  return krt_wide([=] {
    uint32_t sum = 0;
    for (int32_t i = 0; i < count; ++i) sum += words[i];
    return sum;
  });
}

bool kvc_checkTemplate(const uint32_t* tmpl) {
  if (!tmpl) return false;
  const int32_t words = kvc_wordsOf(tmpl);
  return words >= 1 && words <= 65535 && kvc_wordSum(tmpl, words) == 0xFFFFFFFFu;
}

void kvc_sealTemplate(uint32_t* form, int32_t words, int32_t checkWord) {
  // A number and its complement add up to 0xFFFFFFFF: for sum 5 the check word is 0xFFFFFFFA.
  form[checkWord] = ~kvc_wordSum(form, words);
}
