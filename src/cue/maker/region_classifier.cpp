#include "cue/maker/region_classifier.h"

#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "rectfeature/feature/feature.h"
#include "rectfeature/feature/integral_image.h"

KBS_CLASS(qfh_RegionClassifier, kpi_Module);

void qfh_RegionClassifier::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const auto& classifier = feature.as<krf_ScanFeature>();
  const int32_t width = refRegion.width();
  const int32_t height = refRegion.height();
  krt_require(classifier.patchWidth() <= width && classifier.patchHeight() <= height);

  qfr_NormalisedFace& region = work_->region;
  region.frame.copy(refGraph.as<kgp_Graph>());
  region.frame.translateAll({-float(refRegion.vecMin.x), -float(refRegion.vecMin.y), 0});
  region.align(record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
               record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH), width, height);
  krf_integralImage(region.image, work_->integral);
  const double output = classifier.evaluate(work_->integral, 0, 0, 1.0f);
  record_.setConfidence(float((output + 1) * 0.5));
}

void qfh_RegionClassifier::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("ref graph =  ", refGraph);
  io("ref region = ", refRegion);
  io("feature =    ", feature);
}
