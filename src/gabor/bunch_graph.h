// A model of faces: at each node the jets that example faces show there.
#pragma once

#include "cue/cue_graph.h"
#include "gabor/bunch_jet.h"

class kgc_APhBunchGraph : public kbs_ObjectImpl<kgc_APhBunchGraph, kvc_CueGraph> {
 public:
  // Both are fatal unless the cues are a kgc_APhBunchCueArr.
  const kgc_GaborParam& gaborParam() const;
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;

  void fields(kbs_FieldIo& io);
};
