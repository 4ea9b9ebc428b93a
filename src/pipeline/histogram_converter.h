// Spreads the grey values of the picture over the full range, by the histogram of the face region,
// once for each picture.
#pragma once

#include "image/preprocess/hist_equalization.h"
#include "pipeline/module.h"
#include "pipeline/pipeline_enums.h"

class kpi_HstEquCnv : public kbs_ObjectImpl<kpi_HstEquCnv, kpi_Module> {
 public:
  kpi_ActionType actionType = kpi_ENFORCE;              // otherwise only when it hasn't been done
  kpi_SectionType imageSectionType = kpi_BOUNDING_BOX;  // this, the polygon or the whole picture
  kpi_ObjectId inImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId inImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId outImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;
  kim_HistEqualization histogramEqualizer;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
