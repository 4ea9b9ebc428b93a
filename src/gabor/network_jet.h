// Neural networks in place of stored jets: the similarity to a jet is the network's output for that
// jet's magnitudes.
#pragma once

#include "cue/cue_collection.h"
#include "gabor/jet.h"
#include "kernel/basic/object_arr.h"

class kgc_AbsNetCue : public kbs_ObjectImpl<kgc_AbsNetCue, kvc_Cue> {
 public:
  kgc_GaborParam bank;   // of the jets that the network was trained on
  kbs_ObjectRef netRef;  // a knn_Net

  float similarity(const kvc_Cue& jet) const override;  // to a jet of either kind
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io);

 private:
  mutable kbs_FloatArr magnitudes_;  // a scratch buffer
};

// A network for each node of a graph, over one bank.
class kgc_AbsNetCueArr : public kbs_ObjectImpl<kgc_AbsNetCueArr, kvc_CueCollection> {
 public:
  const kgc_GaborParam& bank() const { return elementCue_.bank; }
  int32_t size() const override { return netArr_.size(); }
  const kgc_AbsNetCue& element(int32_t i) const override;  // the next call overwrites it

  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;
  void fields(kbs_FieldIo& io);

 private:
  kbs_ObjectArr netArr_;
  mutable kgc_AbsNetCue elementCue_;  // what `element` returns; also holds the bank
};
