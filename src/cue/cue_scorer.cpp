#include "cue/cue_scorer.h"

#include "cue/gallery.h"
#include "kernel/basic/object_arr.h"

void kvc_CueList::assign(const kbs_ObjectArr& cues) {
  cues_.setSize(cues.size());
  external_ = true;
  for (int32_t i = 0; i < cues.size(); ++i) {
    cues_[i] = &cues.elementAs<kvc_Cue>(i);
    external_ = external_ && cues_[i]->isKindOf(kvc_ExtCue::descriptor());
  }
}

kvc_CueScorer::kvc_CueScorer(const kvc_Relator& relator, bool external) : relator_(relator) {
  const auto* ext = kbs_maybe<kvc_ExtRelator>(&relator);
  if (!ext || !external) return;
  function_ = ext->function;
  userData_ = ext->userData;
  if (!function_) inner_ = ext->inner;
}

void kvc_CueScorer::scoreBatch(const kvc_Cue& probe, const kvc_CueList& cues, int32_t first,
                               int32_t count, float* scores) const {
  if (!inner_) {
    for (int32_t i = 0; i < count; ++i) scores[i] = (*this)(probe, cues[first + i]);
    return;
  }
  const auto templateOf = [](const kvc_Cue& cue) {
    return static_cast<const kvc_ExtCue&>(cue).tmpl;
  };
  krt_require(templateOf(probe) && count <= batchSize);
  const void* templates[batchSize];
  for (int32_t i = 0; i < count; ++i) templates[i] = templateOf(cues[first + i]);
  inner_->relateGallery(templateOf(probe), {templates, uint32_t(count)}, scores);
}
