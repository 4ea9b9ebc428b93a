/*
 * Takes the bank and the transform of a graph from its collection of network cues, and turns a
 * graph's similarities into one number by running them through a network.
 */
#include "gabor/network_graph.h"

#include "cue/trafo.h"
#include "gabor/new_trafo.h"
#include "kernel/runtime/object_class.h"
#include "neuralnet/net.h"

KBS_CLASS(kgc_AbsNetGraph, kvc_CueGraph);
KBS_CLASS(kgc_NetIntegrator, kvc_Integrator);

const kgc_GaborParam& kgc_AbsNetGraph::gaborParam() const {
  return cueCollectionRef.as<kgc_AbsNetCueArr>().bank();
}

krt_TmplPtr<kvc_Trafo> kgc_AbsNetGraph::newTrafo(kvc_TrafoKind kind) const {
  // The networks are fed magnitudes alone, so jets without phases suffice.
  return kgc_newTrafo(kgc_AbsCue::descriptor(), gaborParam(), kind);
}

void kgc_AbsNetGraph::fields(kbs_FieldIo& io) { io.version(100); }

kbs_Object& kgc_NetIntegrator::copy(const kbs_Object& other) {
  // A network is not an integrator: it is cloned into netRef, while any other object takes the
  // ordinary copy.
  if (!other.isKindOf(knn_Net::descriptor())) return kbs_ObjectImpl::copy(other);
  netRef.setClone(other);
  return *this;
}

float kgc_NetIntegrator::integrate(const kbs_FloatArr& sims) const {
  return netRef.as<knn_Net>().firstOutput(sims);
}

void kgc_NetIntegrator::fields(kbs_FieldIo& io) {
  io.version(100);
  io("net ref = ", netRef);
}
