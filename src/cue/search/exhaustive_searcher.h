// Finds the best of a gallery by scoring all of it.
#pragma once

#include "cue/cue_scorer.h"
#include "cue/search/searcher.h"
#include "kernel/basic/object_ref.h"

class qcs_Exhaustive : public kbs_ObjectImpl<qcs_Exhaustive, kvc_Searcher> {
 public:
  qcs_Exhaustive() = default;
  qcs_Exhaustive(const qcs_Exhaustive&) : qcs_Exhaustive() {}
  // The gallery is not copied.
  qcs_Exhaustive& operator=(const qcs_Exhaustive&) { return *this; }

  // Keeps a clone of the relator, but only pointers to the cues.
  int32_t assign(const kbs_ObjectArr& gallery, const kvc_Relator& relator) override;
  // By descending score, equal scores by their place in the gallery.
  int32_t search(const kvc_Cue& probe, int32_t n, kbs_IntArr& indices,
                 kbs_FloatArr& scores) override;

  void fields(kbs_FieldIo& io);

 private:
  struct Hit {
    float score;
    int32_t index;
  };

  kbs_ObjectRef relator_;
  kvc_CueList gallery_;
  krt_TmplArr<Hit> hits_;  // scratch space of `search`
};
