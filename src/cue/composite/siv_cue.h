// Several feature vectors, each compared with its counterpart in another cue. The score is the
// logistic of the weighted sum of their similarities. There is no memory form.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"

class qfr_SivCue : public kbs_ObjectImpl<qfr_SivCue, kvc_Cue> {
 public:
  int32_t id = 0;        // the maker's format id; comparing cues of different ids is fatal
  kbs_ObjectArr vecArr;  // all of one kind: kvc_Cue, kts_FloatVec or kts_CompactVec
  kbs_FloatArr thrArr;   // stored, but not used
  kbs_FloatArr wgtArr;   // one for each vector
  float fermiCenter = 0.5f;
  float fermiFactor = 4;
  kbs_FloatArr statusArr;  // stored, but not used

  // Over the vectors that both have, with the weights, centre and factor of this cue; 0 for none.
  float similarity(const kvc_Cue& other) const override;
  // Their similarities without weights; 0 for vectors of an unknown kind.
  virtual void vectorSimilarities(const kvc_Cue& other, kbs_FloatArr& out) const;

  void fields(kbs_FieldIo& io);
};
