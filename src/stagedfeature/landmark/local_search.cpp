// The search of qlf_LocalDetector. The face is warped into the frame of the reference graph. There
// the windows around each scan node vote for their centres with their confidence, so a node is
// found between the pixels. A radial warp carries the reference graph onto the found nodes.
#include <algorithm>

#include "detector/best_half.h"
#include "detector/rotation.h"
#include "graph/spatial_map.h"
#include "kernel/basic/object_collection.h"
#include "kernel/basic/squash.h"
#include "kernel/runtime/convert.h"
#include "stagedfeature/landmark/local_detector.h"

namespace {

// qde_NodeSearch only learns whether a node was detected. The confidences are kept apart, since
// rejected windows add to them too.
constexpr float detected = 0;
constexpr float undetected = -1;

// How far the windows of a node extend to each side of its expected position.
float reach(int32_t window, int32_t scan) { return float(int64_t(window) + scan) / 2; }

qlf_WindowRange searchRange(float expected, int32_t window, int32_t scan, int32_t imageSide,
                            int32_t margin) {
  const int64_t start = krt_roundToInt32(expected - reach(window, scan));
  return {std::max<int64_t>(start, 0) + margin,
          std::min(start + scan, int64_t(imageSide) - window - margin)};
}

}  // namespace

struct qlf_LocalDetector::Votes {
  float weight = 0;
  kts_Float2DVec weightedOrigins;
  bool anyAccepted = false;
};

float qlf_LocalDetector::locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                                      kgp_SpatialGraph& result) {
  krt_require(stride >= 1);
  prepareCascades();
  const int32_t nodes = scanNodePositions.size();
  work_->confidences.setSize(nodes);
  work_->confidences.fill(0);

  qde_NodeSearch& search = work_->search;
  const kts_Float2DVec windowReach(reach(patchSize.width, scanWidth),
                                   reach(patchSize.height, scanHeight));
  if (!search.place(start, refGraph.as<kgp_SpatialGraph>(), scanNodePositions, windowReach) ||
      nodes == 0) {
    if (&result != &start) result = start;
    return 0;
  }
  work_->windows.image = search.cutOut(image, warpScaleThreshold, interpolatedWarping);
  work_->windows.prepare(patchSize.width, patchSize.height);
  for (int32_t node = 0; node < nodes; ++node) searchNode(node);

  search.markOutliers(outlierDistance);
  if (resetUndetectedPositions)
    search.resetUndetected();
  else
    keepConfidentNodes();
  writeResult(search.followFoundNodes(), start, result);
  return confidence();
}

void qlf_LocalDetector::prepareCascades() {
  krt_require(!featureArr || featureArr.object->isKindOf(kbs_ObjectCollection::descriptor()));
  krt_TmplArr<qlf_RectLanes>& cascades = work_->cascades;
  while (cascades.size() < scanNodePositions.size()) {
    qlf_RectLanes cascade;
    cascade.assign(qlf_featureAt(featureArr, cascades.size()));
    cascades.append(cascade);
  }
}

qlf_LocalDetector::Votes qlf_LocalDetector::collectVotes(int32_t node, qlf_WindowRange columns,
                                                         qlf_WindowRange rows) {
  qlf_WindowJudge& windows = work_->windows;
  const qlf_Feature& feature = qlf_featureAt(featureArr, node);
  krt_require(qlf_fitsInto(feature, patchSize.width, patchSize.height));
  if (columns.isEmpty() || rows.isEmpty()) return {};
  const qlf_RectLanes& cascade = work_->cascades[node];
  if (cascade.usable())
    work_->grid.judge(cascade, windows.windowAt(0, int32_t(rows.first)), columns, rows, stride);

  const qlf_StageWeights weights(feature, stageBase);
  Votes votes;
  const auto vote = [&](const qlf_Opinion& opinion, int32_t x, int32_t y) {
    const float weight = weights.weakenedIfRejected(opinion);
    votes.weight += weight;
    votes.weightedOrigins += {weight * float(x), weight * float(y)};
    votes.anyAccepted |= opinion.status != qsf_Verdict::rejected;
  };
  const auto voteOnGrid = [&](int32_t x, int32_t y) {
    const qlf_Opinion& opinion =
        cascade.usable() ? work_->grid.at(x, y) : windows.judge(feature, x, y);
    vote(opinion, x, y);
    const int32_t radius = stride / 2;
    if (radius == 0 || !(opinion.score() > denseConfThr)) return;
    for (int32_t nearY = y - radius; nearY <= y + radius; ++nearY)
      for (int32_t nearX = x - radius; nearX <= x + radius; ++nearX)
        if (nearX != x || nearY != y) vote(windows.judge(feature, nearX, nearY), nearX, nearY);
  };
  for (int64_t y = rows.first; y <= rows.last; y += stride)
    for (int64_t x = columns.first; x <= columns.last; x += stride)
      voteOnGrid(int32_t(x), int32_t(y));
  return votes;
}

void qlf_LocalDetector::searchNode(int32_t node) {
  qde_NodeSearch& search = work_->search;
  const kim_ByteImage& image = work_->windows.image;
  const auto [x, y] = search.expected[node];
  const Votes votes =
      collectVotes(node, searchRange(x, patchSize.width, scanWidth, image.width(), stride / 2),
                   searchRange(y, patchSize.height, scanHeight, image.height(), stride / 2));
  work_->confidences[node] = votes.weight;
  search.scores[node] = votes.anyAccepted ? detected : undetected;
  if (votes.weight > 1e-10)
    search.found[node] = {votes.weightedOrigins.x / votes.weight + float(patchSize.width) / 2,
                          votes.weightedOrigins.y / votes.weight + float(patchSize.height) / 2};
  else
    search.found[node] = search.expected[node];
}

// The more confident half of the nodes bends the graph, and so do those that follow in the ranking,
// up to the first undetected one.
void qlf_LocalDetector::keepConfidentNodes() {
  qde_NodeSearch& search = work_->search;
  kbs_IntArr ranking = kbs_FloatArr().sortIndexed(work_->confidences, kbs_DESCENDING);
  int32_t kept = ranking.size() / 2;
  while (kept < ranking.size() && search.scores[ranking[kept]] == detected) ++kept;
  ranking.resize(kept);
  search.expected = qde_selectPoints(search.expected, ranking);
  search.found = qde_selectPoints(search.found, ranking);
}

float qlf_LocalDetector::confidence() const {
  constexpr float confidenceScale = 0.002f;  // a mean of 500 per node is squashed to 0.46
  const kbs_FloatArr& confidences = work_->confidences;
  float sum = 0;
  for (int32_t node = 0; node < confidences.size(); ++node)
    if (work_->search.scores[node] == detected) sum += confidences[node];
  return float(kbs_squash(confidenceScale * sum / float(confidences.size())));
}

void qlf_LocalDetector::writeResult(kgp_SpatialGraph& graph, const kgp_SpatialGraph& start,
                                    kgp_SpatialGraph& result) const {
  if (keepInputNodes) qde_appendMissingNodes(start, graph);
  if (shapeMap)
    shapeMap.as<kgp_SpatialMap>().map(graph, result);
  else
    result = graph;
  const kts_Float2DVec pose = refPose();
  result.principalMat = qde_rotationFromAngles({pose.x, pose.y, 0}, qde_TILT_FIRST);
}
