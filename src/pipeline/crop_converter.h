// Cuts the face out of the grey picture and scales it to a fixed size. The landmarks and the image
// information follow into the new picture. Colours do not: it is grey.
#pragma once

#include "pipeline/module.h"
#include "pipeline/pipeline_enums.h"
#include "tensor/rect.h"

class kim_Image;
class kim_ImageInfo;

class kpi_CrpRszCnv : public kbs_ObjectImpl<kpi_CrpRszCnv, kpi_Module> {
 public:
  // Where the face region comes from: the landmarks, other points, the box of the image information
  // or the whole picture. With kpi_FALLBACK the next of them is tried when one is missing.
  kpi_SectionType imageSectionType = kpi_BOUNDING_BOX;
  kpi_ActionType actionType = kpi_FALLBACK;
  kbs_Flags groupIdMask = 0xFFFFFFFF;        // the nodes whose box is the region
  kts_FloatRect subBoundingBox{0, 0, 1, 1};  // the part of the region that is used, as fractions
  float srcWidth = 0;  // when both are positive: the region's size as fractions of the picture's
  float srcHeight = 0;
  float objectSizeRatio = 0.7f;  // how much of the new picture the region fills
  bool lockAspectRatio = true;   // takes more of the picture rather than distort it
  bool cropOnly = false;         // cuts without scaling
  int32_t width = 128;           // of the new picture
  int32_t height = 128;

  kpi_ObjectId inImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId inImageInfoId = kpi_MAIN_IMAGE_INFO;
  kpi_ObjectId inGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId inPoiClusterId = kpi_UNUSED;
  kpi_ObjectId outImageId = kpi_MAIN_BYTE_IMAGE;
  kpi_ObjectId outImageInfoId = kpi_MAIN_IMAGE_INFO;  // kpi_UNUSED here and below: not written
  kpi_ObjectId outGraphId = kpi_MAIN_SPATIAL_GRAPH;
  kpi_ObjectId outPoiClusterId = kpi_UNUSED;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  // Held for the whole run, since an output may take the place of an input.
  struct Inputs {
    krt_TmplPtr<kim_Image> image;
    krt_TmplPtr<kim_ImageInfo> info;
    krt_TmplPtr<kbs_Object> graph;
    krt_TmplPtr<kbs_Object> cluster;
  };
  bool region(kpi_SectionType source, const Inputs& inputs, kts_FloatRect& out) const;
  kts_FloatRect cropFrame(const Inputs& inputs) const;
  void moveLandmarks(const Inputs& inputs, const kts_FloatRect& frame);
};
