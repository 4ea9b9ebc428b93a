// What is known about a picture beside its pixels: where it comes from, and where the face is.
#pragma once

#include "image/camera.h"
#include "kernel/basic/time.h"
#include "tensor/float3d_mat.h"
#include "tensor/polygon.h"

class kim_ImageInfo : public kbs_ObjectImpl<kim_ImageInfo, kbs_Object> {
 public:
  int32_t id = 0;
  int32_t sequenceNumber = -1;
  int32_t sequenceCounter = 0;
  int32_t imageNumber = 0;
  kts_FloatRect boundingBox;  // of the face, as is the polygon
  static constexpr int32_t maxCorners = 1000;
  kts_FloatPolygon boundingPolygon;
  kim_Camera cameraParam;
  kbs_String imageTag;  // without line ends
  kts_Float3DMat principalMatrix = kts_Float3DMat::diagonal(1);
  kbs_Time acquisitionTime;  // by default the time of construction
  double confidence = 0;
  bool backgroundSuppression = false;  // whether it has been applied
  bool histogramEqualization = false;

  kim_ImageInfo& assign(const kim_ImageInfo& info) { return *this = info; }
  bool operator==(const kbs_Object& other) const override;
  void clear() override;  // the tag and the polygon only
  virtual int32_t typeCode() const { return 106; }

  void fields(kbs_FieldIo& io);
};
