#include "bitfeature/scan/scan_detector.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"

KBS_CLASS(qbf_ScanDetector, qbf_Detector);

void qbf_ScanDetector::fields(kbs_FieldIo& io) {
  // Each version after 100 has added one group.
  const auto last = qbf_ScanSettings::FieldGroup(std::max(io.bareVersion(104), 100) - 100);
  settings_.fields(io, last, "feature =       ");
  if (io.reading()) work_->prepared = false;
}

const kgp_SpatialGraph& qbf_ScanDetector::refGraph() const {
  return settings_.refGraph.as<kgp_SpatialGraph>();
}

void qbf_ScanDetector::setRange(float minDistance, float maxDistance) {
  settings_.setRange(minDistance, maxDistance);
  work_->prepared = false;
}

qbf_ChainScan qbf_ScanDetector::prepare(kts_Float3DVecArr& windows, kbs_FloatArr& activities) {
  if (!work_->prepared) qbf_ChainScan::configure(settings_, work_->scanner);
  work_->prepared = true;
  return {settings_, work_->scanner, work_->candidates, windows, activities};
}

int32_t qbf_ScanDetector::detect(const kim_ByteImage& image, kts_Float3DVecArr& windows,
                                 kbs_FloatArr& activities) {
  return prepare(windows, activities).detect(image);
}

int32_t qbf_ScanDetector::verify(const kim_ByteImage& image, const kts_Float3DVecArr& candidates,
                                 kts_Float3DVecArr& windows, kbs_FloatArr& activities) {
  return prepare(windows, activities).verify(image, candidates);
}
