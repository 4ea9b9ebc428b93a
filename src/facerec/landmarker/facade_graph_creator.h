// Makes the face box and the graph that the application reads from the record's landmarks. The box
// is the one around them. A face that lacks the landmarks for this, for instance because a
// landmarker refused it, loses its approval and otherwise stays as it is.
#pragma once

#include <optional>

#include "pipeline/module.h"

class kgp_SpatialGraph;

class qfr_FacadeGraphCreator : public kbs_ObjectImpl<qfr_FacadeGraphCreator, kpi_Module> {
 public:
  // The graph starts with the nodes of these ids and is filled up with other nodes. More ids than
  // `maxNodes` are fatal.
  kbs_IntArr idArr;
  kbs_Flags groupBfMask;  // A listed node must be in all of these groups.
  int32_t maxNodes = 3;
  // Optional: a kgp_Graph that is warped onto the landmarks instead of picking nodes.
  kbs_ObjectRef outGraphRef;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  int32_t indexOfListedNode(const kgp_SpatialGraph& landmarks, int32_t id) const;  // or -1
  // Nothing when a listed node is missing.
  std::optional<kbs_IntArr> pickedIndices(const kgp_SpatialGraph& landmarks) const;
};
