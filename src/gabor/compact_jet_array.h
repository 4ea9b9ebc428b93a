// The template of a set of jets, such as those at the landmarks of a face: 16 bits for each
// magnitude and each phase. Of the bank it keeps only the parameters (kgc_JetLayout). It hands out
// no single jets; kgc_APhCompactCueArrRelator compares whole arrays.
#pragma once

#include "cue/cue_collection.h"
#include "gabor/packed_jets.h"
#include "kernel/basic/number_arrs.h"

class kgc_APhHomCueArr;
class kgc_APhReducedCueArr;

class kgc_APhCompactCueArr : public kbs_ObjectImpl<kgc_APhCompactCueArr, kvc_CueCollection> {
 public:
  // Makes room for `count` jets of a bank. `setJet` then stores each of them, scaled to length 1.
  void prepare(const kgc_GaborParam& bank, int32_t count);
  void setJet(int32_t i, const kvc_Cue& jet);

  // From a jet array with phases, or a reduced one.
  kbs_Object& copy(const kbs_Object& other) override;
  void assignJetArr(const kgc_APhHomCueArr& jets);
  void assignReduced(const kgc_APhReducedCueArr& jets);

  int32_t size() const override { return cues_; }
  const kvc_Cue& element(int32_t i) const override;  // fatal
  const kbs_ShortArr& data() const { return data_; }
  kgc_PackedJets packed() const;

  // `memRead` also accepts the template of a reduced array.
  int32_t memSize() const override;
  int32_t memWrite(uint32_t* buffer, int32_t maxWords) const override;
  int32_t memRead(const uint32_t* buffer, int32_t words) override;
  void fields(kbs_FieldIo& io);

 private:
  void setSize(const kgc_PackedJets& jets);  // also takes over their layout

  kbs_ShortArr data_;
  int32_t blockSize_ = 0;  // coefficients of a jet
  int32_t cues_ = 0;
  kgc_JetLayout layout_;
};
