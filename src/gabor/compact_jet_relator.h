// Compares packed jet arrays, compact or reduced, jet by jet in integers, as objects and as
// templates. A list of arrays scores as its best element. To compare one array with many, give it
// first: it is prepared only when it changes.
#pragma once

#include "cue/relator.h"
#include "gabor/compact_jet_score.h"
#include "gabor/packed_jets.h"

class kgc_DispCueArrThrRelator;

class kgc_APhCompactCueArrRelator
    : public kbs_ObjectImpl<kgc_APhCompactCueArrRelator, kvc_Relator> {
 public:
  float threshold = 0;     // jets that score below it count as 0
  bool useDispSim = true;  // compare the phases, too, and allow each jet a displacement

  // Also takes the threshold of a kgc_DispCueArrThrRelator.
  kbs_Object& copy(const kbs_Object& other) override;

  bool acceptsFirst(const kbs_ClassId& cueClass) const override;
  bool acceptsSecond(const kbs_ClassId& cueClass) const override;
  // 1 for equal arrays. Both need the same levels and directions; the second may have more jets.
  float relate(const kvc_Cue& a, const kvc_Cue& b) const override;
  float relateMem(const uint32_t* a, int32_t aWords, const uint32_t* b,
                  int32_t bWords) const override;
  void fields(kbs_FieldIo& io);

 private:
  // The wave vectors in fixed point. They are rebuilt only when the number of levels or directions
  // changes, so later arrays use those of the first even if their `maximum` or `factor` differs.
  struct Waves {
    int32_t levels = 0;
    int32_t directions = 0;
    kbs_ShortArr values;
    void prepare(const kgc_JetLayout& layout);
  };
  // The first array of the last comparison.
  struct Probe {
    kgc_PackedJets jets;
    krt_TmplArr<uint32_t> words;
    bool is(const kgc_PackedJets& other) const;
  };

  float score(const kgc_PackedJets& a, const kgc_PackedJets& b) const;
  void prepareProbe(const kgc_PackedJets& jets) const;
  float relateForms(const uint32_t* a, int32_t aWords, const uint32_t* b, int32_t bWords,
                    int32_t depth) const;

  mutable Waves waves_;
  mutable Probe probe_;
  mutable kgc_CompactScorer scorer_;
  mutable kbs_ShortArr unpacked_;
};
