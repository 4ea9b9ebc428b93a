// Turns the record's landmarks into those of another layout. It holds one face in both layouts and
// bends the output graph as the input reference graph must bend to fit the landmarks. A face with
// fewer landmarks than that graph, for instance because a landmarker refused it, loses its approval
// and keeps them.
#pragma once

#include "kernel/basic/object_fref.h"
#include "pipeline/module.h"

class kpi_SpcGrpCnv : public kbs_ObjectImpl<kpi_SpcGrpCnv, kpi_Module> {
 public:
  kpi_SpcGrpCnv() { processApprovedOnly = false; }

  kbs_ObjectFRef outputGraph;
  kbs_ObjectFRef inputReferenceGraph;  // its nodes are paired with the record's by index, not by id
  kpi_ObjectId inSpatialGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outSpatialGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;  // gets the new outline if the record has it

  void resolveRefs() override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
