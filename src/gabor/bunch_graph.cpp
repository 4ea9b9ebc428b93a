/*
 * Takes the Gabor parameters from the bunches of the graph and builds transforms from them. These
 * are made for kgc_APhCue, the single jet with which a bunch is compared.
 */
#include "gabor/bunch_graph.h"

#include "cue/trafo.h"
#include "gabor/new_trafo.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kgc_APhBunchGraph, kvc_CueGraph);

const kgc_GaborParam& kgc_APhBunchGraph::gaborParam() const {
  return cueCollectionRef.as<kgc_APhBunchCueArr>().bank();
}

krt_TmplPtr<kvc_Trafo> kgc_APhBunchGraph::newTrafo(kvc_TrafoKind kind) const {
  return kgc_newTrafo(kgc_APhCue::descriptor(), gaborParam(), kind);
}

void kgc_APhBunchGraph::fields(kbs_FieldIo& io) { io.version(100); }
