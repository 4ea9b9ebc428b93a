/*
 * Scans with a group of main features that share one roll, optionally behind a coarse scan with a
 * pre feature. Main features, poses, graphs and weights are parallel lists, which prepare checks
 * and completes. The stored references are what is read, written and mirrored, while scanning goes
 * through a second set that prepare points at the same objects; in a copy these are separate
 * clones, so it can be turned without touching the stored features. prepare must therefore follow
 * any change of the stored references.
 */
#include "patchfeature/scan/pyramid_sat_feature.h"

#include "kernel/runtime/convert.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/scan/held_features.h"
#include "patchfeature/scan/mirror_graph.h"
#include "patchfeature/scan/pyramid_sat_detector.h"
#include "patchfeature/scan/sat_detector.h"

KBS_CLASS(qpf_PyramidSatFeature, qpf_Feature);

// A mirror changes the sign of the roll; turning by twice the roll brings it back.
static void mirrorKeepingRoll(qpf_Feature& feature, const kts_Float3DVec& pose) {
  feature.mirrorLeftRight();
  // A feature for a roll of 45 stands at -45 after the mirror, and 2 * 45 / 90 = 1 quarter turn
  // takes it back to 45.
  feature.turn(krt_toInt32(2 * pose.z / 90));
}

static const kbs_ObjectRef* featureOfEitherDetector(const kbs_Object* object) {
  const auto* detector = kbs_maybe<qpf_PyramidSatDetector>(object);
  // Text may hold either kind of detector, so the second kind is tried when the first does not
  // match.
  return detector ? &detector->settings.feature : qpf_SatDetector::featureOf(object);
}

int32_t qpf_PyramidSatFeature::patchWidth() const {
  return qpf_firstFeature(mainFeature).patchWidth();
}

int32_t qpf_PyramidSatFeature::patchHeight() const {
  return qpf_firstFeature(mainFeature).patchHeight();
}

bool qpf_PyramidSatFeature::hasRollSteps() const {
  // The kind of reference decides, not the count: a collection with a single feature has roll
  // steps too.
  return qpf_heldCollection(mainFeature) != nullptr;
}

void qpf_PyramidSatFeature::prepare() {
  // There must be a main feature, while the pre feature is optional but may not be a collection,
  // since one grid scan serves all main features.
  krt_require(mainFeature && !qpf_heldCollection(preFeature));
  scanningPre_.object = preFeature.object;
  qpf_listFeatures(mainFeature, scanningMains_);
  const int32_t poses = scanningMains_.size();
  krt_require(mainPoseList.size() == poses && mainGraphList.size() == poses);
  // Data without weights gets 1 for each main feature. A list of the wrong length is replaced as a
  // whole.
  if (mainWeightArr.size() != poses) {
    mainWeightArr.setSize(poses);
    mainWeightArr.fill(1);
  }
}

// Features that hold others could not scan. And since a copy has two clones of each feature, such
// features inside one another would multiply without end.
void qpf_PyramidSatFeature::requireWindowFeatures() const {
  const auto* pre = scanningPre_.asOptional<qpf_Feature>();
  krt_require(!pre || pre->judgesWindows());
  for (const kbs_ObjectRef& main : scanningMains_)
    krt_require(main.as<qpf_Feature>().judgesWindows());
}

// Detectors copy these graphs, but need only the landmarks, not the objects that nodes may hold.
void qpf_PyramidSatFeature::keepPlainGraphs() {
  for (int32_t k = 0; k < mainGraphList.size(); ++k)
    if (const auto* graph = mainGraphList[k].asOptional<kgp_SpatialGraph>())
      mainGraphList[k].object = krt_new<kgp_SpatialGraph>(*graph);
}

void qpf_PyramidSatFeature::scan(const qpf_SatScanner& scanner, float contrastThreshold,
                                 qde_DetInfoArr& out, qde_DetInfo& best) {
  if (scanningMains_.size() == 0) return;
  std::vector<qpf_ScanChannel>& channels = work_->channels;
  // Channels point at the scanning features and carry the current roll, so they are filled anew
  // for each scan; only the memory is reused.
  channels.clear();
  for (int32_t k = 0; k < scanningMains_.size(); ++k)
    channels.push_back({.feature = &scanningMains_.elementAs<qpf_Feature>(k),
                        .weight = mainWeightArr[k],
                        .tilt = mainPoseList[k].x,
                        .pan = mainPoseList[k].y,
                        .roll = roll_,
                        .gdx = k < graphPositions_.size() ? graphPositions_[k] : 0});
  // The coarse grid ends by the patch size of the first main feature, not by that of the pre
  // feature.
  const qpf_PreScan preScan{scanningPre_.asOptional<qpf_Feature>(),
                            preScanStride,
                            preScanActivity,
                            {patchWidth(), patchHeight()}};
  work_->blockScan.run(scanner, preScan, channels, contrastThreshold, out, best);
}

void qpf_PyramidSatFeature::rotate(int32_t quarterTurns, float roll) {
  // quarterTurns is applied to the features as they stand, so a second call turns them further,
  // whereas roll simply replaces the old value. Callers should start from an unturned copy.
  if (auto* pre = scanningPre_.asOptional<qpf_Feature>()) pre->turn(quarterTurns);
  for (const kbs_ObjectRef& feature : scanningMains_) feature.as<qpf_Feature>().turn(quarterTurns);
  roll_ = roll;
}

void qpf_PyramidSatFeature::mirrorLeftRight() {
  prepare();  // A copy scans with clones of its features, but the stored ones must be mirrored.
  if (auto* pre = preFeature.asOptional<qpf_Feature>()) {
    // The pre feature has no pose of its own and borrows the roll of the first main feature.
    krt_require(mainPoseList.size() > 0);
    mirrorKeepingRoll(*pre, mainPoseList[0]);
  }
  for (int32_t k = 0; k < scanningMains_.size(); ++k) {
    kts_Float3DVec& pose = mainPoseList[k];
    mirrorKeepingRoll(scanningMains_.elementAs<qpf_Feature>(k), pose);
    // Only the pan changes its sign. The roll may stay because the feature was turned back to it,
    // and a mirror leaves the tilt as it is.
    pose.y = -pose.y;
    qpf_mirrorGraph(mainGraphList.elementAs<kgp_SpatialGraph>(k), patchWidth());
  }
}

void qpf_PyramidSatFeature::collectGraphs(kbs_ObjectList& graphs) {
  graphPositions_.setSize(scanningMains_.size());
  for (int32_t k = 0; k < graphPositions_.size(); ++k) {
    // The position is taken before the append, so it is the index of the new graph: two main
    // features added to a list of 5 get 5 and 6. scan reports it as gdx, and reports 0 as long as
    // no graphs were collected.
    graphPositions_[k] = graphs.size();
    // The list gets clones, so changes to its graphs do not reach the stored ones.
    graphs.appendEmpty().setClone(mainGraphList.elementAs<kgp_SpatialGraph>(k));
  }
}

void qpf_PyramidSatFeature::compactFeatures() {
  qpf_compactHeld(preFeature);
  qpf_compactHeld(mainFeature);
  // Points the scanning references at what the stored ones hold after compacting.
  prepare();
}

void qpf_PyramidSatFeature::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("pre scan stride =   ", preScanStride);
  io("pre scan activity = ", preScanActivity);
  qpf_featureField(io, "pre feature ref =   ", preFeature, featureOfEitherDetector);
  qpf_featureField(io, "main feature ref =  ", mainFeature, featureOfEitherDetector);
  io("main pose list =    ", mainPoseList);
  io("main graph list =   ", mainGraphList);
  // For older data prepare fills in the weights.
  if (version >= 102) io("main weight arr =   ", mainWeightArr);
  if (io.reading()) {
    // A stride above 1 asks for a coarse scan, which needs a pre feature.
    krt_require(preScanStride <= 1 || preFeature);
    // prepare comes first, since the check after it looks at the scanning references that prepare
    // fills.
    prepare();
    requireWindowFeatures();
    keepPlainGraphs();
  }
}
