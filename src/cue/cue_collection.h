// A cue made of cues, such as one for each landmark of a face.
#pragma once

#include "cue/cue.h"
#include "cue/relator.h"

class kts_Float2DVecArr;

class kvc_CueCollection : public kbs_ObjectImpl<kvc_CueCollection, kvc_Cue> {
 public:
  virtual int32_t size() const = 0;
  virtual const kvc_Cue& element(int32_t i) const = 0;  // 0 <= i < size()

  // The mean over the elements: against the other collection's element at the same place, as far
  // as both reach, or all of them against a single cue. 0 when there are none.
  float similarity(const kvc_Cue& other) const override;
  float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const override;

  // Element by element, with all displacements; the other has at least as many.
  virtual kts_Float2DVecArr& similarities(const kvc_CueCollection& other, kts_Float2DVecArr& disp,
                                          kbs_FloatArr& sims) const;

  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;  // that of the first element
};

// Scores one cue against every element of a collection.
class kvc_CueCollectionRelator : public kbs_ObjectImpl<kvc_CueCollectionRelator, kvc_Relator> {
 public:
  using kvc_Relator::relate;
  virtual kbs_FloatArr& relate(const kvc_Cue& probe, const kvc_CueCollection& cues,
                               kbs_FloatArr& out) const;
  // Relators that take a further setting override this one.
  virtual kbs_FloatArr& relate(const kvc_Cue& probe, const kvc_CueCollection& cues, int32_t,
                               kbs_FloatArr& out) const {
    return relate(probe, cues, out);
  }
};
