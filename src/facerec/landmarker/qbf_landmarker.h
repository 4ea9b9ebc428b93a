// Refines the landmarks that a finder has left in the record with bit features. It replaces the
// confidence and approves every face that it gets.
#pragma once

#include "pipeline/module.h"

class kgp_SpatialGraph;
class kim_ByteImage;

class qfr_QbfLandmarker : public kbs_ObjectImpl<qfr_QbfLandmarker, kpi_Module> {
 public:
  // A qbf_LocalDetector, or a collection of them: then each starts from the result of the one
  // before, and the confidence is their mean.
  kbs_ObjectRef detector;
  // Optional: the kgp_SpatialGraph that the application gets, warped onto the landmarks.
  kbs_ObjectRef frontGraph;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;

 private:
  float locate(const kim_ByteImage& image, kgp_SpatialGraph& landmarks);
};
