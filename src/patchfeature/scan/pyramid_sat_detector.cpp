/*
 * Runs a search over several poses, with the settings kept here and the scanner and pose list kept
 * in search_. prepare sets both up on first use, and the calls that detect, collect graphs or set
 * a pose's range go through it. Changing the range of scales renews only the scanner, while taking
 * over or reading a model discards the poses as well.
 */
#include "patchfeature/scan/pyramid_sat_detector.h"

#include <algorithm>

#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/held_features.h"
#include "patchfeature/scan/pose_feature.h"
#include "patchfeature/scan/sat_detector.h"

KBS_CLASS(qpf_PyramidSatDetector, kbs_Object);

// A qpf_SatDetector is another class, so it is converted; anything else takes the usual copy.
kbs_Object& qpf_PyramidSatDetector::copy(const kbs_Object& other) {
  const auto* detector = kbs_maybe<qpf_SatDetector>(&other);
  if (!detector) return kbs_ObjectImpl::copy(other);
  assignFromSatDetector(*detector);
  return *this;
}

void qpf_PyramidSatDetector::assignFromSatDetector(const qpf_SatDetector& other) {
  // The new settings are completed in a local copy, because the old scales must still be readable
  // when they are carried over.
  qpf_SatDetectorSettings taken = other.settings;
  taken.patchWidth = other.patchWidth();
  taken.patchHeight = other.patchHeight();
  taken.minScale = settings.minScale;
  taken.maxScale = settings.maxScale;
  settings = std::move(taken);
  search_.forgetModel();
}

const kgp_SpatialGraph* qpf_PyramidSatDetector::refGraph() const {
  return settings.refGraph.asOptional<kgp_SpatialGraph>();
}

const kgp_SpatialGraph& qpf_PyramidSatDetector::poseRefGraph(int32_t pose) const {
  return search_.refGraph(settings, pose);
}

void qpf_PyramidSatDetector::prepare() {
  if (search_.prepared) return;
  search_.setUpScanner(settings);
  prepareFeatures();
  search_.prepared = true;
}

void qpf_PyramidSatDetector::prepareFeatures() {
  // Existing poses are kept, so a repeated call does not add the mirrored copies twice.
  if (poseCount() > 0 || !settings.feature) return;
  kbs_ObjectArr& poses = search_.features;
  qpf_listFeatures(settings.feature, poses);
  // The count is taken before the loop, since mirrored copies are appended during it. With three
  // stored families of which the last two ask for a mirror, poses 3 and 4 are the copies of 1 and
  // 2.
  for (int32_t k = 0, stored = poses.size(); k < stored; ++k) {
    const auto* family = kbs_maybe<qpf_PoseFeature>(poses.element(k));
    if (!family || !family->mirrorX) continue;
    // The stored family is shared with the settings, so the mirror is applied to a copy.
    const auto mirrored = krt_new<qpf_PoseFeature>(*family);
    if (settings.compactFeatures) mirrored->compactFeatures();
    mirrored->mirrorLeftRight();
    poses.appendEmpty().object = mirrored;
  }
  search_.compactFeatures(settings);
}

void qpf_PyramidSatDetector::collectPoseGraphs(int32_t pose, kbs_ObjectList& graphs) {
  prepare();
  if (auto* family = kbs_maybe<qpf_PoseFeature>(search_.features.element(pose)))
    family->collectGraphs(graphs);
}

bool qpf_PyramidSatDetector::setRollRange(float start, float width) {
  return search_.setRollRange(settings, {start, width});
}

void qpf_PyramidSatDetector::setRange(float minDistance, float maxDistance) {
  settings.setRange(minDistance, maxDistance);
  // The next call that prepares sets up the scanner again, but keeps the poses.
  search_.prepared = false;
}

void qpf_PyramidSatDetector::setPoseRange(int32_t pose, float minDistance, float maxDistance) {
  prepare();
  const auto* family = kbs_maybe<qpf_PoseFeature>(search_.features.element(pose));
  if (!family) return;
  const float distance = qpf_refDistance(family->distanceGraph, family->refId1, family->refId2);
  // If the nodes are 20 pixels apart in the patch, distances from 40 to 200 mean scales from 2 to
  // 10. A factor of 0.8 lowers only the first, to 1.6.
  const float lowest = family->refDistanceScaleFactor * minDistance / distance;
  if (maxDistance > 0) {
    settings.setScales(lowest, maxDistance / distance);
  } else {
    // Without a largest distance the scale does not go below 1: a smallest distance of 10 with
    // nodes 20 apart would give 0.5, and becomes 1.
    settings.minScale = std::max(1.0f, lowest);
    settings.maxScale = settings.maxDefScale;
  }
  settings.hitLimit = family->hitLimit;
  // prepare has already run and would now return at once, so the new scales are handed to the
  // scanner directly.
  search_.setUpScanner(settings);
}

int32_t qpf_PyramidSatDetector::detect(const kim_Image& image, const kts_IntRect& region,
                                       qde_DetInfoArr& out) {
  prepare();
  return search_.detect(settings, kbs_as<kim_ByteImage>(image), region, out);
}

int32_t qpf_PyramidSatDetector::detectPose(int32_t pose, const kim_Image& image,
                                           const kts_IntRect& region, qde_DetInfoArr& out) {
  prepare();
  return search_.detectPose(settings, pose, kbs_as<kim_ByteImage>(image), region, out);
}

void qpf_PyramidSatDetector::fields(kbs_FieldIo& io) {
  settings.fields(io);
  if (io.reading()) {
    // The old model has to go first, because prepare and prepareFeatures both return early when
    // they find their work done.
    search_.forgetModel();
    prepare();
  }
}
