#include "cue/cue_scorer.h"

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
