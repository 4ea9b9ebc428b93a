#include "rectfeature/scan/slant_detector.h"

#include <numbers>

#include "kernel/runtime/object_class.h"
#include "rectfeature/feature/window.h"

KBS_CLASS(krf_SlantDetector, krf_StoredPatch);

// Follows the upper end of the object from mirror to mirror.
float krf_angleInImage(float angle, int32_t mirrorMode) {
  using std::numbers::pi;
  if (mirrorMode & krf_MIRROR_X) angle = -angle;
  if (mirrorMode & krf_MIRROR_Y) angle = float(angle >= 0 ? pi - angle : -pi - angle);
  if (mirrorMode & krf_SWAP_XY)
    angle = float(angle <= pi / 2 ? -pi / 2 - angle : 3 * pi / 2 - angle);
  return angle;
}

bool krf_SlantDetector::isInside(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                                 int32_t mirrorMode) const {
  const std::optional<krf_WindowSize> size = krf_windowSize(*this, scale);
  if (!size) return false;
  const krf_CornerGrid inside = krf_cornersInside(integral, size->inMirrorMode(mirrorMode));
  return x >= 0 && y >= 0 && x < inside.right && y < inside.bottom;
}

float krf_SlantDetector::slant(const kim_IntImage& integral, int32_t x, int32_t y, float scale,
                               int32_t mirrorMode, float* confidence) const {
  float angle = 0;
  float lead = 0;
  if (features_.size() > 0 && isInside(integral, x, y, scale, mirrorMode)) {
    kbs_FloatArr scores(features_.size());
    for (int32_t i = 0; i < scores.size(); ++i)
      scores[i] = features_.elementAs<krf_Feature>(i).evaluate(integral, x, y, scale, mirrorMode);
    angle = angles_[scores.maxIndex()];
    lead = scores.max() - scores.mean();
  }
  if (confidence) *confidence = lead;
  return krf_angleInImage(angle, mirrorMode);
}

void krf_SlantDetector::clear() {
  clearReferencePoints();
  patchWidth_ = patchHeight_ = 0;
}

void krf_SlantDetector::fields(kbs_FieldIo& io) {
  io.version(100);
  io("feature arr =          ", features_);
  io("thr arr =              ", thresholds_);
  io("angle arr =            ", angles_);
  io("tag arr = ", tags_);
  io("ref cluster =          ", refCluster_);
  io("ref id arr =           ", refIds_);
  io("patch width =          ", patchWidth_);
  io("patch height =         ", patchHeight_);
  io("preferred scan param = ", scanParam_);
  krt_require(features_.countOfKind(krf_Feature::descriptor()) == features_.size());
  krt_require(angles_.size() >= features_.size());
}
