// Scores many pairs of cues with one relator. A kvc_ExtRelator decides for every pair whether to
// call the application's function or its inner relator; this class decides once.
#pragma once

#include "cue/external_cue.h"
#include "cue/template_form.h"
#include "kernel/basic/tmpl_arr.h"

class kbs_ObjectArr;

// The cues of an array. They have to outlive the list, and to keep viewing the same templates.
class kvc_CueList {
 public:
  kvc_CueList() = default;
  explicit kvc_CueList(const kbs_ObjectArr& cues) { assign(cues); }
  void assign(const kbs_ObjectArr& cues);  // fatal when an element is no cue

  int32_t size() const { return cues_.size(); }
  const kvc_Cue& operator[](int32_t i) const { return *cues_[i]; }
  bool external() const { return external_; }                         // all are kvc_ExtCue
  const void* const* templates() const { return templates_.data(); }  // only if external()

 private:
  krt_TmplArr<const kvc_Cue*> cues_;
  krt_TmplArr<const void*> templates_;
  bool external_ = true;
};

class kvc_CueScorer {
 public:
  // `external`: every cue that will be scored is a kvc_ExtCue.
  kvc_CueScorer(const kvc_Relator& relator, bool external);

  float operator()(const kvc_Cue& a, const kvc_Cue& b) const {
    if (!inner_ && !function_) return relator_.relate(a, b);
    const uint32_t* x = static_cast<const kvc_ExtCue&>(a).tmpl;
    const uint32_t* y = static_cast<const kvc_ExtCue&>(b).tmpl;
    if (function_) return function_(userData_, x, y);
    return inner_->relateMem(x, kvc_wordsOf(x), y, kvc_wordsOf(y));
  }

  // The scores of a probe with `count` cues of a list from `first` on.
  void scoreBatch(const kvc_Cue& probe, const kvc_CueList& cues, int32_t first, int32_t count,
                  float* scores) const;

  // True when the application cannot see which pairs are scored, so unneeded ones may be skipped.
  bool unobserved() const { return inner_ != nullptr; }

 private:
  const kvc_Relator& relator_;
  kvc_ExtRelator::Function function_ = nullptr;
  void* userData_ = nullptr;
  const kvc_Relator* inner_ = nullptr;
};
