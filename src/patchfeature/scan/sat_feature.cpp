/*
 * Finds faces at the scanner's current scale by running a pair of pre and main feature for each
 * roll in the range. `prepare` turns the stored features into a list of variants, and `scan`
 * rebuilds that list when the roll range has changed or something has marked it stale. The hits of
 * the variants are gathered in one list, merged, and only then given a finer roll by the optional
 * estimator. Some variants are the stored features themselves, so changes to them reach the model.
 */
#include "patchfeature/scan/sat_feature.h"

#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/scan/held_features.h"
#include "patchfeature/scan/mirror_graph.h"
#include "patchfeature/scan/roll_estimator.h"
#include "patchfeature/scan/sat_detector.h"

KBS_CLASS(qpf_SatFeature, qpf_Feature);

// Without a turn this is the stored feature itself, not a copy, so mirroring the variant mirrors
// the collection's feature too.
static krt_TmplPtr<qpf_Feature> featureOfBin(const kbs_ObjectRef& collection,
                                             const qpf_RollBin& bin) {
  auto& features = collection.as<kbs_ObjectCollection>();
  auto& stored = features.elementAs<qpf_Feature>(features.idAt(bin.feature));
  if (bin.quarterTurns == 0) return &stored;
  const kbs_ObjectRef turned(stored);
  turned.as<qpf_Feature>().turn(bin.quarterTurns);
  return &turned.as<qpf_Feature>();
}

int32_t qpf_SatFeature::patchWidth() const { return qpf_firstFeature(mainFeature).patchWidth(); }
int32_t qpf_SatFeature::patchHeight() const { return qpf_firstFeature(mainFeature).patchHeight(); }
const kgp_SpatialGraph& qpf_SatFeature::refGraph() const { return graph.as<kgp_SpatialGraph>(); }
bool qpf_SatFeature::hasRollSteps() const { return qpf_heldCollection(mainFeature) != nullptr; }

// The 0 for a single feature makes `prepare` take the upright branch and `qpf_refineRolls` do
// nothing.
int32_t qpf_SatFeature::rollSteps() const {
  return hasRollSteps() ? qpf_heldCollection(mainFeature)->size() : 0;
}

void qpf_SatFeature::prepare() {
  const bool preScans = preScanStride >= 2;
  std::vector<Variant>& variants = work_->variants;
  variants.clear();
  if (const int32_t steps = rollSteps(); steps > 0) {
    // One bin index addresses both collections, so they must be equally long. Without a pre scan
    // the pre features aren't looked at.
    krt_require(!preScans || preFeature.as<kbs_ObjectCollection>().size() == steps);
    // With 3 features and a range from -30 to 30, the bins are -30, 0 and 30: feature 2 turned
    // back by a quarter, then features 0 and 1 as stored.
    for (const qpf_RollBin& bin : qpf_rollBins(steps, rollRange_))
      variants.push_back({bin.roll, preScans ? featureOfBin(preFeature, bin) : nullptr,
                          featureOfBin(mainFeature, bin)});
  } else {
    // A single feature can't be turned to other rolls here, so a range that asks for them is fatal
    // rather than ignored.
    krt_require(rollRange_ == qpf_RollRange());
    variants.push_back(
        {0, preScans ? &preFeature.as<qpf_Feature>() : nullptr, &mainFeature.as<qpf_Feature>()});
  }
  work_->prepared = true;
}

void qpf_SatFeature::scan(const qpf_SatScanner& scanner, float rollStart, float rollWidth,
                          float overlapThreshold, float contrastThreshold, qde_DetInfoArr& out,
                          qde_DetInfo& best) {
  // Turning features is only repeated for a new range; scale after scale with the same range uses
  // the same variants.
  if (const qpf_RollRange range{rollStart, rollWidth}; range != rollRange_) {
    rollRange_ = range;
    work_->prepared = false;
  }
  if (!work_->prepared) prepare();

  // Cleared once before the loop, because each variant adds its hits to those of the rolls before
  // it.
  out.setSize(0);
  const qpf_Size size{patchWidth(), patchHeight()};
  for (const Variant& variant : work_->variants) {
    const qpf_ScanChannel channel{.feature = variant.main.get(), .roll = variant.roll};
    work_->blockScan.run(scanner, {variant.pre.get(), preScanStride, preScanActivity, size},
                         {&channel, 1}, contrastThreshold, out, best);
  }
  out.suppressOverlaps(overlapThreshold, size.width, size.height);
  // Coming after the merge, the estimate is only spent on the detections that are left.
  qpf_refineRolls(scanner, rollEstimator, rollSteps(), out);
}

void qpf_SatFeature::mirrorLeftRight() {
  // The variants may be missing or stale, and they are what gets mirrored.
  prepare();
  const std::vector<Variant>& variants = work_->variants;
  for (const Variant& variant : variants) {
    if (variant.pre) variant.pre->mirrorLeftRight();
    variant.main->mirrorLeftRight();
  }
  // A range can fall between two bins and leave no variant: with steps of 30, start 15 and width 0
  // reach neither 0 nor 30. The stored feature's width serves then.
  if (auto* landmarks = graph.asOptional<kgp_SpatialGraph>())
    qpf_mirrorGraph(*landmarks, variants.empty() ? patchWidth() : variants[0].main->patchWidth());
}

void qpf_SatFeature::compactFeatures() {
  for (kbs_ObjectRef* features : {&preFeature, &mainFeature})
    if (qpf_compactHeld(*features)) work_->prepared = false;
}

void qpf_SatFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("pre scan stride =   ", preScanStride);
  io("pre scan activity = ", preScanActivity);
  io("graph ref =         ", graph);
  // In a text the reference may name a whole detector, and its reference graph is then taken in
  // its place. Whatever is left must be a graph or nothing.
  if (io.reading() && io.isText()) {
    if (const auto* detector = kbs_maybe<qpf_SatDetector>(graph.object.get()))
      graph.object = detector->settings.refGraph.object;
    krt_require(!graph || graph.object->isKindOf(kgp_SpatialGraph::descriptor()));
  }
  qpf_featureField(io, "pre feature ref =   ", preFeature, qpf_SatDetector::featureOf);
  qpf_featureField(io, "main feature ref =  ", mainFeature, qpf_SatDetector::featureOf);
  if (version >= 101) io("roll estimator ref = ", rollEstimator);
  if (io.reading()) {
    // Drops the variants of the old features; the next scan prepares anew, as a fresh `Work`
    // starts unprepared.
    work_.reset();
    krt_require(preScanStride <= 1 || preFeature);
  }
}
