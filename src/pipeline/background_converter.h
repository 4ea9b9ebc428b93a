// Tones down what lies outside the face region of the grey picture, once for each picture.
#pragma once

#include "image/preprocess/tone_down.h"
#include "pipeline/module.h"
#include "pipeline/pipeline_enums.h"
#include "tensor/rect.h"

class kim_ImageInfo;
class kts_IntPolygon;

class kpi_BckSupCnv : public kbs_ObjectImpl<kpi_BckSupCnv, kpi_Module> {
 public:
  kpi_ActionType actionType = kpi_ENFORCE;  // otherwise only when it hasn't been done
  kpi_SectionType imageSectionType = kpi_BOUNDING_POLYGON;  // what stays: this, a box or all
  kts_FloatRect subBoundingBox{0, 0, 1, 1};  // the part of the box or picture, as fractions
  kim_ToneDownBckSpp backgroundSuppressor;
  kpi_ObjectId inImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId inImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId outImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  kts_IntPolygon region(const kim_Image& image, const kim_ImageInfo& info) const;
};
