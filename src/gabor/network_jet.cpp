/*
 * Scores a jet by feeding its magnitudes to a network and taking the first output. An array stores
 * only its networks and lends out one shared cue, which `element` points at the network asked for.
 */
#include "gabor/network_jet.h"

#include "cue/trafo.h"
#include "gabor/new_trafo.h"
#include "kernel/runtime/object_class.h"
#include "neuralnet/net.h"

KBS_CLASS(kgc_AbsNetCue, kvc_Cue);
KBS_CLASS(kgc_AbsNetCueArr, kvc_CueCollection);

float kgc_AbsNetCue::similarity(const kvc_Cue& cue) const {
  auto& net = netRef.as<knn_Net>();
  if (const auto* jet = kbs_maybe<kgc_AbsCue>(&cue)) return net.firstOutput(jet->coeffArr);
  const auto& jet = kbs_as<kgc_APhCue>(cue);
  // Jets with phases store pairs, so their magnitudes are gathered first. The buffer changes in a
  // const method: one cue cannot serve two threads at once.
  magnitudes_.setSize(jet.size());
  for (int32_t i = 0; i < jet.size(); ++i) magnitudes_[i] = jet.coeffArr[i].abs;
  return net.firstOutput(magnitudes_);
}

krt_TmplPtr<kvc_Trafo> kgc_AbsNetCue::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(kgc_AbsCue::descriptor(), bank, kind);
}

void kgc_AbsNetCue::fields(kbs_FieldIo& io) {
  io.version(100);
  io("gabor param = ", bank);
  io("net ref =     ", netRef);
}

const kgc_AbsNetCue& kgc_AbsNetCueArr::element(int32_t i) const {
  krt_require(i >= 0 && i < size());
  // Only the network is switched, since the bank in elementCue_ holds for all of them.
  elementCue_.netRef.object = netArr_[i].object;
  return elementCue_;
}

krt_TmplPtr<kvc_Trafo> kgc_AbsNetCueArr::newTrafo(kvc_TrafoKind kind) const {
  return elementCue_.newTrafo(kind);
}

void kgc_AbsNetCueArr::fields(kbs_FieldIo& io) {
  io.version(100);
  io("gabor param = ", elementCue_.bank);
  io("net arr = ", netArr_);
}
