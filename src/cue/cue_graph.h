// A model graph: for each node a cue, its place and its id. The relators of graph_image_relator.h
// match it with an image of cues.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/string.h"

class kge_Cluster3D;
class kvc_CueCollection;
class kvc_Integrator;

class kvc_CueGraph : public kbs_ObjectImpl<kvc_CueGraph, kvc_Cue> {
 public:
  // Positions, cues and ids are in the order of the nodes. Their counts are not checked here.
  kbs_String spatialTag;
  kbs_ObjectRef clusterRef;        // a kge_Cluster3D
  kbs_ObjectRef cueCollectionRef;  // a kvc_CueCollection
  kbs_ObjectRef integratorRef;     // a kvc_Integrator, or none
  kbs_IntArr idArr;
  kbs_IntArr groupBitFieldArr;
  kbs_IntArr connectionArr;
  int32_t cueImageWidth = 0;
  int32_t cueImageHeight = 0;

  // Fatal when there is none.
  const kge_Cluster3D& cluster() const;
  const kvc_CueCollection& cues() const;
  const kvc_Integrator* integrator() const;  // null when there is none

  krt_TmplPtr<kvc_Trafo> newTrafo(kvc_TrafoKind kind) const override;

  bool operator==(const kbs_Object& other) const override;  // tag, integrator and size don't count
  void resolveRefs() override;
  void clear() override;  // keeps tag, integrator and size
  void fields(kbs_FieldIo& io);
};
