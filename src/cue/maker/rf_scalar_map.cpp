#include "cue/maker/rf_scalar_map.h"

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/feature.h"
#include "rectfeature/feature/integral_image.h"
#include "tensor/float_vec.h"

KBS_CLASS(qfh_RFScalarMap, kts_ScalarMap);

static uint8_t greyLevel(float brightness) {
  const float level = 255 * brightness;
  return level > 0 ? uint8_t(krt_roundToInt32(std::min(level, 255.0f))) : 0;  // NaN is black
}

float qfh_RFScalarMap::map(const kts_FloatVec& x) const {
  const auto& classifier = feature.as<krf_ScanFeature>();
  const int32_t width = classifier.patchWidth();
  const int32_t height = classifier.patchHeight();
  krt_require(x.size() == int64_t(width) * height);
  work_->image.setSize(width, height);
  std::transform(x.begin(), x.end(), work_->image.data(), greyLevel);
  krf_integralImage(work_->image, work_->integral);
  return classifier.evaluate(work_->integral, 0, 0, 1.0f);
}

void qfh_RFScalarMap::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("feature = ", feature);
}
