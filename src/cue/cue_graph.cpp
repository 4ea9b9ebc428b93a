#include "cue/cue_graph.h"

#include "cue/cue_collection.h"
#include "cue/integrator.h"
#include "cue/trafo.h"
#include "geometry/cluster3d.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kvc_CueGraph, kvc_Cue);

const kge_Cluster3D& kvc_CueGraph::cluster() const { return clusterRef.as<kge_Cluster3D>(); }

const kvc_CueCollection& kvc_CueGraph::cues() const {
  return cueCollectionRef.as<kvc_CueCollection>();
}

const kvc_Integrator* kvc_CueGraph::integrator() const {
  return integratorRef.asOptional<kvc_Integrator>();
}

krt_TmplPtr<kvc_Trafo> kvc_CueGraph::newTrafo(kvc_TrafoKind) const {
  return cues().newTrafo(kvc_PYRAMID_TRAFO);
}

bool kvc_CueGraph::operator==(const kbs_Object& otherObject) const {
  if (!kvc_Cue::operator==(otherObject)) return false;
  const auto& other = kbs_as<kvc_CueGraph>(otherObject);
  const auto same = [](const kbs_IntArr& a, const kbs_IntArr& b) {
    return a.size() == b.size() && a == b;
  };
  return clusterRef == other.clusterRef && cueCollectionRef == other.cueCollectionRef &&
         same(idArr, other.idArr) && same(groupBitFieldArr, other.groupBitFieldArr) &&
         same(connectionArr, other.connectionArr);
}

void kvc_CueGraph::resolveRefs() {
  if (cueCollectionRef) cueCollectionRef.object->resolveRefs();
  if (clusterRef) clusterRef.object->resolveRefs();
}

void kvc_CueGraph::clear() {
  clusterRef.clear();
  cueCollectionRef.clear();
  idArr.clear();
  groupBitFieldArr.clear();
  connectionArr.clear();
}

void kvc_CueGraph::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(102);
  if (version >= 101) io("spatial tag = ", spatialTag);
  io("cluster ref = ", clusterRef);
  io("cue collection ref = ", cueCollectionRef);
  if (version >= 102) io("integrator ref = ", integratorRef);
  io("id arr = ", idArr);
  io("group bit field arr =  ", groupBitFieldArr);
  io("connection arr = ", connectionArr);
  io("cue image width = ", cueImageWidth);
  io("cue image height = ", cueImageHeight);
}
