// Turns the picture and its landmarks about their centre so that the face stands upright. The roll
// is that of the graph's principal matrix. A face whose centre lies outside the picture is copied
// as it is. A record whose grey picture is turned loses its colours.
#pragma once

#include "pipeline/module.h"

class kpi_PosCorCnv : public kbs_ObjectImpl<kpi_PosCorCnv, kpi_Module> {
 public:
  kpi_PosCorCnv() { processApprovedOnly = false; }

  kpi_ObjectId inImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId inImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId inSpatialGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outImageId = kpi_MAIN_BYTE_IMAGE;  // three different ids, none of them kpi_UNUSED
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId outSpatialGraphId = kpi_MAIN_SPATIAL_GRAPH;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
