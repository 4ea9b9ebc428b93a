/*
 * Decides once, in the constructor, how pairs are scored, so that each later call only tests two
 * pointers. A list lays out its template pointers in a second array, in the order of the cues.
 * That lets scoreBatch hand the inner relator a contiguous slice, while other relators are called
 * pair by pair.
 */
#include "cue/cue_scorer.h"

#include "cue/gallery.h"
#include "kernel/basic/object_arr.h"

static const uint32_t* templateOf(const kvc_Cue& cue) {
  return static_cast<const kvc_ExtCue&>(cue).tmpl;
}

void kvc_CueList::assign(const kbs_ObjectArr& cues) {
  cues_.setSize(cues.size());
  // An empty array therefore counts as external.
  external_ = true;
  for (int32_t i = 0; i < cues.size(); ++i) {
    cues_[i] = &cues.elementAs<kvc_Cue>(i);
    external_ = external_ && cues_[i]->isKindOf(kvc_ExtCue::descriptor());
  }
  templates_.setSize(external_ ? cues.size() : 0);
  for (int32_t i = 0; i < templates_.size(); ++i) templates_[i] = templateOf(*cues_[i]);
}

kvc_CueScorer::kvc_CueScorer(const kvc_Relator& relator, bool external) : relator_(relator) {
  const auto* ext = kbs_maybe<kvc_ExtRelator>(&relator);
  if (!ext || !external) return;
  function_ = ext->function;
  userData_ = ext->userData;
  // The function takes precedence: when both are set, inner_ stays null.
  if (!function_) inner_ = ext->inner;
}

void kvc_CueScorer::scoreBatch(const kvc_Cue& probe, const kvc_CueList& cues, int32_t first,
                               int32_t count, float* scores) const {
  if (!inner_) {
    for (int32_t i = 0; i < count; ++i) scores[i] = (*this)(probe, cues[first + i]);
    return;
  }
  krt_require(templateOf(probe));
  inner_->relateGallery(templateOf(probe), {cues.templates() + first, uint32_t(count)}, scores);
}
