/*
 * Scores templates in memory form by descending through arrays until two compact templates face
 * each other, which the compact relator then compares. The first template is opened before the
 * second, so two arrays are scored over the pairs of their elements and the best pair wins. The
 * gallery function takes the same path for mixed kinds, but collects pairs of compact templates in
 * one prepared probe and finishes it after the last.
 */
#include "cue/relate_mem.h"

#include <optional>

#include "cue/compact/compact_relator.h"
#include "cue/gallery.h"
#include "cue/template_form.h"

namespace {

constexpr uint32_t compactCue = 0x15010;
constexpr uint32_t cueArr = 0x15007;
constexpr int32_t cueArrHeader = 4;  // words

float relate(const kvc_TemplateReader& a, const kvc_TemplateReader& b, int32_t depth);

// The best score among the elements of an array, and at least 0.
template <class Score>
float bestOf(const kvc_TemplateReader& array, const Score& score) {
  // The header has to lie inside the block before word 2 is read, because operator[] does no
  // check.
  array.requireWords(cueArrHeader);
  const int32_t count = int32_t(array[2]);
  float best = 0;
  int32_t at = cueArrHeader;
  for (int32_t i = 0; i < count; ++i) {
    // A count that is too large ends fatally here, as `contained` wants at least two words left.
    // Elements of 5 and 3 words start at words 4 and 9.
    const kvc_TemplateReader element = array.contained(at);
    const float current = score(element);
    if (current > best) best = current;
    at += element.words();
  }
  return best;
}

float relate(const kvc_TemplateReader& a, const kvc_TemplateReader& b, int32_t depth) {
  // Opening an array on either side adds to the same depth, so this bounds the recursion for both
  // templates together.
  krt_require(depth < kvc_MAX_TEMPLATE_DEPTH);
  if (a.classId() == cueArr)
    return bestOf(a, [&](const auto& element) { return relate(element, b, depth + 1); });
  krt_require(a.classId() == compactCue);
  if (b.classId() == cueArr)
    return bestOf(b, [&](const auto& element) { return relate(a, element, depth + 1); });
  krt_require(b.classId() == compactCue);
  return kvc_compactRelateMem(a.form(), a.words(), b.form(), b.words(), kvc_SM_STD_FERMI_SIM);
}

}  // namespace

float kvc_relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b, int32_t bWords) {
  return relate(kvc_TemplateReader(a, aWords), kvc_TemplateReader(b, bWords), 0);
}

float kvc_relateTemplates(const uint32_t* a, const uint32_t* b) {
  return kvc_relateMem(a, kvc_wordsOf(a), b, kvc_wordsOf(b));
}

void kvc_relateTemplates(const uint32_t* probe, const kvc_Gallery& gallery, float* scores) {
  const kvc_TemplateReader form(probe, kvc_wordsOf(probe));
  std::optional<kvc_CompactProbe> compact;
  if (form.classId() == compactCue) compact.emplace(form.form(), kvc_SM_STD_FERMI_SIM);
  kvc_forEachTemplate(probe, gallery, [&](uint32_t i, const uint32_t* tmpl, int32_t words) {
    const kvc_TemplateReader other(tmpl, words);
    if (compact && other.classId() == compactCue)
      compact->add(tmpl, scores[i]);
    else
      scores[i] = relate(form, other, 0);
  });
  if (compact) compact->finish();
}
