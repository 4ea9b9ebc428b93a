// A graph whose nodes score jets with neural networks, and a network that combines their scores.
#pragma once

#include "cue/cue_graph.h"
#include "cue/integrator.h"
#include "gabor/network_jet.h"

class kgc_AbsNetGraph : public kbs_ObjectImpl<kgc_AbsNetGraph, kvc_CueGraph> {
 public:
  // Both are fatal unless the cues are a kgc_AbsNetCueArr.
  virtual const kgc_GaborParam& gaborParam() const;
  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;

  void fields(kbs_FieldIo& io);
};

class kgc_NetIntegrator : public kbs_ObjectImpl<kgc_NetIntegrator, kvc_Integrator> {
 public:
  kbs_ObjectRef netRef;  // a knn_Net

  kbs_Object& copy(const kbs_Object& other) override;  // also takes a network itself
  float integrate(const kbs_FloatArr& sims) const override;
  void clear() override { netRef.clear(); }
  void fields(kbs_FieldIo& io);
};
