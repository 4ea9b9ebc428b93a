// A cue made of cues, such as one for each landmark of a face.
#pragma once

#include "cue/cue.h"
#include "cue/relator.h"

class kts_Float2DVecArr;

class kvc_CueCollection : public kbs_ObjectImpl<kvc_CueCollection, kvc_Cue> {
 public:
  virtual int32_t size() const = 0;
  virtual const kvc_Cue& element(int32_t i) const = 0;  // 0 <= i < size()

  // The mean over the elements; 0 when there are none. With another collection, elements of the
  // same index are compared, up to the shorter length. A single cue is compared with every element.
  float similarity(const kvc_Cue& other) const override;
  float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const override;

  // Each element's similarity and displacement. `other` must have at least as many elements.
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
