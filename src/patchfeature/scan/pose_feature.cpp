/*
 * Scans for one family of poses at all rolls of a requested range. The stored pyramid features are
 * expanded into variants, one for each roll bin, and a scan runs these one after another into a
 * common list, merges the hits and refines their rolls. The variants are built on demand and kept
 * until the roll range or the stored features change, so code that changes the features has to
 * clear the prepared flag or call prepare.
 */
#include "patchfeature/scan/pose_feature.h"

#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/mirror_graph.h"
#include "patchfeature/scan/roll_estimator.h"

KBS_CLASS(qpf_PoseFeature, qpf_Feature);

static constexpr int32_t mouthId = 45;

int32_t qpf_PoseFeature::patchWidth() const {
  return pyramidFeatureList.elementAs<qpf_Feature>(0).patchWidth();
}

int32_t qpf_PoseFeature::patchHeight() const {
  return pyramidFeatureList.elementAs<qpf_Feature>(0).patchHeight();
}

std::vector<qpf_PyramidSatFeature*> qpf_PoseFeature::pyramidFeatures() {
  krt_require(hasRollSteps());
  std::vector<qpf_PyramidSatFeature*> features;
  for (int32_t k = 0; k < pyramidFeatureList.size(); ++k)
    features.push_back(&pyramidFeatureList.elementAs<qpf_PyramidSatFeature>(k));
  return features;
}

void qpf_PoseFeature::prepare() {
  const std::vector<qpf_PyramidSatFeature*> stored = pyramidFeatures();
  work_->variants.clear();
  // The n stored features cover only the rolls from 0 up to 90, for n = 3 those of 0, 30 and 60.
  // Quarter turns supply the rest.
  for (const qpf_RollBin& bin : qpf_rollBins(pyramidFeatureList.size(), rollRange_)) {
    krt_TmplPtr<qpf_PyramidSatFeature> variant = stored[size_t(bin.feature)];
    // Turning changes the features themselves, so a turned bin works on a copy. An unturned bin
    // uses the stored object, which therefore also takes the bin's roll.
    if (bin.quarterTurns != 0) variant = krt_new<qpf_PyramidSatFeature>(*variant);
    variant->rotate(bin.quarterTurns, bin.roll);
    work_->variants.push_back(variant);
  }
  work_->prepared = true;
}

void qpf_PoseFeature::scan(const qpf_SatScanner& scanner, float rollStart, float rollWidth,
                           float overlapThreshold, float contrastThreshold, qde_DetInfoArr& out,
                           qde_DetInfo& best) {
  // Pictures scanned with the same range reuse the variants.
  if (const qpf_RollRange range{rollStart, rollWidth}; range != rollRange_) {
    rollRange_ = range;
    work_->prepared = false;
  }
  if (!work_->prepared) prepare();

  // The variants append to the list, so it is emptied once before them all. The caller's best is
  // not reset and goes on competing.
  out.setSize(0);
  for (const auto& variant : work_->variants) variant->scan(scanner, contrastThreshold, out, best);
  // Merging goes by equal poses, so it has to come before the rolls are refined one by one.
  out.suppressOverlapsSamePose(overlapThreshold, patchWidth(), patchHeight());
  qpf_refineRolls(scanner, rollEstimator, pyramidFeatureList.size(), out);
}

void qpf_PoseFeature::mirrorLeftRight() {
  for (qpf_PyramidSatFeature* feature : pyramidFeatures()) feature->mirrorLeftRight();
  // A distance from one eye to the mouth goes on being measured from the eye that is seen.
  if (refId2 == mouthId && (refId1 == 0 || refId1 == 1)) refId1 ^= 1;
  qpf_mirrorGraph(distanceGraph, patchWidth());
  // This family now is the mirrored one and must not ask for another mirrored copy.
  mirrorX = false;
  // Turned copies made earlier still show the unmirrored side.
  prepare();
}

void qpf_PoseFeature::collectGraphs(kbs_ObjectList& graphs) {
  for (qpf_PyramidSatFeature* feature : pyramidFeatures()) feature->collectGraphs(graphs);
  // The graph positions were given to the stored features. Turned copies have to be made again to
  // carry them.
  work_->prepared = false;
}

void qpf_PoseFeature::compactFeatures() {
  krt_require(hasRollSteps());
  for (int32_t k = 0; k < pyramidFeatureList.size(); ++k)
    if (auto* feature = kbs_maybe<qpf_PyramidSatFeature>(pyramidFeatureList.element(k)))
      feature->compactFeatures();
  work_->prepared = false;
}

void qpf_PoseFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("pyramid feature list = ", pyramidFeatureList);
  io("roll estimator ref = ", rollEstimator);
  io("ref id 1 = ", refId1);
  io("ref id 2 = ", refId2);
  io("ref graph = ", distanceGraph);
  io("hit limit = ", hitLimit);
  // Older data leaves both members at the values they have.
  if (version >= 102) {
    io("mirror X flag = ", mirrorX);
    io("ref distance scale factor = ", refDistanceScaleFactor);
  }
  if (io.reading()) {
    // Detectors copy the family, which would multiply anything large that is held here.
    krt_require(!rollEstimator || rollEstimator.object->isKindOf(qpf_RollEstimator::descriptor()));
    // The variants stem from the features held before reading.
    work_.reset();
  }
}
