// A bunch: the jets that several example faces show at the same landmark. Its similarity to a jet
// is that of its best-matching member, but at least 0.
#pragma once

#include "gabor/jet_array.h"
#include "kernel/basic/int_arr.h"

class kgc_APhBunchCue : public kbs_ObjectImpl<kgc_APhBunchCue, kgc_APhHomCueArr> {
 public:
  kbs_Object& copy(const kbs_Object& other) override;  // from any jet array with phases

  float similarity(const kvc_Cue& jet) const override;  // of the magnitudes, to a jet of any kind
  float dispSimilarity(const kvc_Cue& jet, kts_Float2DVec& disp) const override;
  void fields(kbs_FieldIo& io);
};

// The best phase similarity of a bunch with a jet, and its displacement: (0, 0) when no jet of the
// bunch scores above 0. `jet` must have a coefficient for each kernel of the bunch.
float kgc_bunchPhaseSimilarity(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                               kts_Float2DVec& disp);
float kgc_bunchPhaseSimilarityRange(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                    int32_t first, int32_t count, kts_Float2DVec& disp);

// These are faster: they rank the bunch by the similarity of the magnitudes, and compare the phases
// only for the best `fraction` of it, at least one jet. `scores` and `indices` are scratch space.
float kgc_bunchFastPhaseSimilarity(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                   float fraction, kts_Float2DVec& disp, kbs_FloatArr& scores,
                                   kbs_IntArr& indices);
float kgc_bunchFastPhaseSimilarityRange(const kgc_APhBunchCue& bunch, const kgc_APhCue& jet,
                                        float fraction, int32_t first, int32_t count,
                                        kts_Float2DVec& disp, kbs_FloatArr& scores,
                                        kbs_IntArr& indices);

// The bunches of all nodes of a graph, over one bank.
class kgc_APhBunchCueArr : public kbs_ObjectImpl<kgc_APhBunchCueArr, kvc_CueCollection> {
 public:
  const kgc_GaborParam& bank() const { return cursor_.bank(); }
  int32_t size() const override { return bunches_.size(); }
  // The next call overwrites the bunch.
  const kgc_APhBunchCue& element(int32_t i) const override;

  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io);

 private:
  krt_TmplArr<kbs_AbsPhaseArr> bunches_;  // jet after jet
  kbs_IntArr bunchSizeArr_;               // how many jets each one has
  mutable kgc_APhBunchCue cursor_;        // what `element` returns; also holds the bank
};
