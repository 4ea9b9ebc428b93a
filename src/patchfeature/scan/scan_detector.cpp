/*
 * Scans a picture with a chain of bit features and lets an optional patch feature judge the grey
 * pixels of the windows that are left. Both detect() and verify() call prepare() first, which sets
 * up the scanner kept in work_, and then run a short-lived Scan on that scanner and its candidate
 * buffer. The prepared flag ties the scanner to the settings: reading, setRange() and taking over
 * a bit detector clear it, so the next call configures the scanner anew.
 */
#include "patchfeature/scan/scan_detector.h"

#include "bitfeature/scan/scan_detector.h"
#include "kernel/basic/squash.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/feature.h"

KBS_CLASS(qpf_ScanDetector, qde_Detector);

class qpf_ScanDetector::Scan : public qbf_ChainScan {
 public:
  Scan(qpf_ScanDetector& detector, kts_Float3DVecArr& windows, kbs_FloatArr& acts)
      : qbf_ChainScan(detector.settings_, detector.work_->scanner, detector.work_->candidates,
                      windows, acts),
        grey_(detector.work_->scanner.greyImage()),
        feature_(detector.patchFeature_.asOptional<qpf_Feature>()) {}

 private:
  // Without a patch feature, or with no candidate left, the activities of the bit features stand
  // as they are.
  float finishScale() override {
    if (feature_ && anyCandidate()) confirm([this](const kts_Int2DVec& at) { return rate(at); });
    return bestActivity();
  }

  // The patch feature may be larger than the window.
  float rate(const kts_Int2DVec& at) const {
    // The room runs from the window's corner to the edge of the bordered grey image. At x = 90 in
    // an image 100 wide, 10 columns are left, so a feature 12 wide gives -1 without being run.
    if (!feature_->extent().fitsInto({grey_.width() - at.x, grey_.height() - at.y})) return -1;
    return float(kbs_squash(feature_->patchActivity(&grey_(at.x, at.y), grey_.width())));
  }

  const kim_ByteImage& grey_;
  const qpf_Feature* feature_;
};

kbs_Object& qpf_ScanDetector::copy(const kbs_Object& other) {
  if (const auto* bitDetector = kbs_maybe<qbf_ScanDetector>(&other))
    return assignFromBitDetector(*bitDetector);
  return assign(kbs_as<qpf_ScanDetector>(other));
}

qpf_ScanDetector& qpf_ScanDetector::assign(const qpf_ScanDetector& other) {
  if (this != &other) *this = other;
  return *this;
}

qpf_ScanDetector& qpf_ScanDetector::assignFromBitDetector(const qbf_ScanDetector& other) {
  settings_ = other.settings();
  settings_.patchWidth = other.patchWidth();
  settings_.patchHeight = other.patchHeight();
  settings_.minScale = settings_.maxScale = qbf_ScanSettings::unset;
  patchFeature_.clear();
  // The scanner still holds the old configuration. With the flag set, prepare() would return at
  // once and the next scan would use it.
  work_->prepared = false;
  return *this;
}

void qpf_ScanDetector::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  settings_.fields(io, qbf_ScanSettings::filter, "bit feature =   ");
  io("patch feature = ", patchFeature_);
  // Writing leaves the settings alone, so only reading costs a new setup.
  if (io.reading()) work_->prepared = false;
}

const kgp_SpatialGraph& qpf_ScanDetector::refGraph() const {
  return settings_.refGraph.as<kgp_SpatialGraph>();
}

void qpf_ScanDetector::setRange(float minDistance, float maxDistance) {
  settings_.setRange(minDistance, maxDistance);
  work_->prepared = false;
}

void qpf_ScanDetector::prepare() {
  if (work_->prepared) return;
  qbf_ChainScan::configure(settings_, work_->scanner);
  const qbf_Feature* first = settings_.firstFeature();
  krt_require(first && first->patchWidth() == patchWidth() &&
              first->patchHeight() == patchHeight());
  krt_require(patchHeight() <= 32);
  work_->prepared = true;
}

int32_t qpf_ScanDetector::detect(const kim_ByteImage& image, kts_Float3DVecArr& windows,
                                 kbs_FloatArr& acts) {
  prepare();
  return Scan(*this, windows, acts).detect(image);
}

int32_t qpf_ScanDetector::verify(const kim_ByteImage& image, const kts_Float3DVecArr& candidates,
                                 kts_Float3DVecArr& windows, kbs_FloatArr& acts) {
  prepare();
  return Scan(*this, windows, acts).verify(image, candidates);
}
