// The search of qlf_LocalDetector. The face is warped into the frame of the reference graph. There
// the windows around each scan node vote for their centres with their confidence, so a node is
// found between the pixels. A radial warp carries the reference graph onto the found nodes.
#include <algorithm>

#include "detector/rotation.h"
#include "graph/graph_pair.h"
#include "graph/spatial_map.h"
#include "image/preprocess/warp.h"
#include "kernel/basic/object_collection.h"
#include "kernel/basic/squash.h"
#include "kernel/runtime/convert.h"
#include "stagedfeature/landmark/local_detector.h"

namespace {

bool isUsableSide(float pixels) { return pixels >= 1 && pixels < 32768; }

// The window origins that are searched on one axis, both ends included.
struct Range {
  int64_t first, last;
};

Range searchRange(float expected, int32_t window, int32_t scan, int32_t imageSide, int32_t margin) {
  const int64_t start = krt_roundToInt32(expected - float(int64_t(window) + scan) / 2);
  return {std::max<int64_t>(start, 0) + margin,
          std::min(start + scan, int64_t(imageSide) - window - margin)};
}

struct Votes {
  float weight = 0;
  kts_Float2DVec weightedOrigins;
  bool anyAccepted = false;
};

void keepPoints(kge_Cluster2D& points, const kbs_IntArr& indices, int32_t count) {
  const kge_Cluster2D all = points;
  points.setSize(count);
  for (int32_t i = 0; i < count; ++i) points[i] = all[indices[i]];
}

void appendMissingNodes(kgp_SpatialGraph& graph, const kgp_SpatialGraph& other) {
  const kbs_IntArr ids = graph.idArr(kgp_ALL_NODES);
  for (int32_t i = 0; i < other.nodeCount(); ++i)
    if (!ids.contains(other.node(i).id)) *graph.appendNode() = other.node(i);
}

}  // namespace

float qlf_LocalDetector::locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                                      kgp_SpatialGraph& result) {
  krt_require(stride >= 1);
  krt_require(!featureArr || featureArr.object->isKindOf(kbs_ObjectCollection::descriptor()));
  const int32_t nodes = scanNodePositions.size();
  work_->confidences.setSize(nodes);
  work_->confidences.fill(0);
  work_->detected.setSize(nodes);

  expectNodes(start);
  if (nodes == 0 || !cutSearchImage(image)) {
    if (&result != &start) result = start;
    return 0;
  }
  work_->found = work_->expected;
  for (int32_t node = 0; node < nodes; ++node) searchNode(node);
  if (outlierDistance > 0) rejectOutliers();
  selectNodes();
  deformGraph();
  writeResult(start, result);
  return confidence();
}

// Bends the scan nodes and the reference graph to the shape of the start graph.
void qlf_LocalDetector::expectNodes(const kgp_SpatialGraph& start) {
  Work& work = *work_;
  const auto& reference = refGraph.as<kgp_SpatialGraph>();
  work.toSearchImage = kgp_alt2D(start, reference, kts_RIGID_MIRROR);
  work.graph = start;
  work.graph.transform2D(work.toSearchImage, kgp_ALL_NODES);
  kgp_initRbfMap2D(reference, work.graph, work.warp, kts_RIGID_MIRROR, kge_RBF_LINEAR);
  work.warp.mapCluster(scanNodePositions, work.expected);
  work.graph = reference;
  work.graph.transform2D(work.warp, kgp_ALL_NODES);
}

// The search image covers the windows of all nodes and one more pixel on every side.
bool qlf_LocalDetector::cutSearchImage(const kim_ByteImage& image) {
  Work& work = *work_;
  const kts_Float2DVec margin(float(int64_t(scanWidth) + patchSize.width) / 2 + 1,
                              float(int64_t(scanHeight) + patchSize.height) / 2 + 1);
  const kts_FloatRect nodes = work.expected.boundingBox();
  const kts_FloatRect box(nodes.vecMin - margin, nodes.vecMax + margin);
  if (!isUsableSide(box.width()) || !isUsableSide(box.height())) return false;

  const kts_Float2DVec shift = kts_Float2DVec() - box.vecMin;
  work.expected += shift;
  work.graph.translate2D(shift, kgp_ALL_NODES);
  work.toSearchImage.vec += shift;
  kim_warp(work.windows.image, image, work.toSearchImage, krt_toInt32(box.width()),
           krt_toInt32(box.height()), work.warpBuffer, warpScaleThreshold, interpolatedWarping);
  work.windows.prepare(patchSize.width, patchSize.height);
  return true;
}

void qlf_LocalDetector::searchNode(int32_t node) {
  Work& work = *work_;
  const qlf_Feature& feature = qlf_featureAt(featureArr, node);
  krt_require(qlf_fitsInto(feature, patchSize.width, patchSize.height));
  const qlf_StageWeights weights(feature, stageBase);

  Votes votes;
  const auto vote = [&](int64_t x, int64_t y) -> const qlf_Opinion& {
    const qlf_Opinion& opinion = work.windows.judge(feature, int32_t(x), int32_t(y));
    const float weight = weights.weakenedIfRejected(opinion);
    votes.weight += weight;
    votes.weightedOrigins += {weight * float(x), weight * float(y)};
    votes.anyAccepted |= opinion.status != Verdict::rejected;
    return opinion;
  };
  const int32_t radius = stride / 2;
  const auto voteAround = [&](int64_t x, int64_t y) {
    for (int32_t dy = -radius; dy <= radius; ++dy)
      for (int32_t dx = -radius; dx <= radius; ++dx)
        if (dx != 0 || dy != 0) vote(x + dx, y + dy);
  };

  const kim_ByteImage& image = work.windows.image;
  const kts_Float2DVec expected = work.expected[node];
  const Range columns = searchRange(expected.x, patchSize.width, scanWidth, image.width(), radius);
  const Range rows = searchRange(expected.y, patchSize.height, scanHeight, image.height(), radius);
  for (int64_t y = rows.first; y <= rows.last; y += stride)
    for (int64_t x = columns.first; x <= columns.last; x += stride) {
      const qlf_Opinion& opinion = vote(x, y);
      if (radius > 0 && opinion.score() > denseConfThr) voteAround(x, y);
    }

  work.confidences[node] = votes.weight;
  work.detected[node] = votes.anyAccepted;
  if (votes.weight > 1e-10)
    work.found[node] = {votes.weightedOrigins.x / votes.weight + float(patchSize.width) / 2,
                        votes.weightedOrigins.y / votes.weight + float(patchSize.height) / 2};
}

void qlf_LocalDetector::rejectOutliers() {
  Work& work = *work_;
  const kts_Float2DAlt fit = work.expected.alt(work.found, kts_RIGID_MIRROR);
  for (int32_t i = 0; i < work.found.size(); ++i)
    if ((work.found[i] - fit.map(work.expected[i])).sqrNorm() > outlierDistance * outlierDistance)
      work.detected[i] = false;
}

// Chooses the pairs of expected and found positions that bend the graph.
void qlf_LocalDetector::selectNodes() {
  Work& work = *work_;
  const int32_t nodes = work.found.size();
  if (resetUndetectedPositions) {
    for (int32_t i = 0; i < nodes; ++i)
      if (!work.detected[i]) work.found[i] = work.expected[i];
    return;
  }
  const kbs_IntArr ranking = kbs_FloatArr().sortIndexed(work.confidences, kbs_DESCENDING);
  int32_t kept = nodes / 2;
  while (kept < nodes && work.detected[ranking[kept]]) ++kept;
  keepPoints(work.expected, ranking, kept);
  keepPoints(work.found, ranking, kept);
}

float qlf_LocalDetector::confidence() const {
  const Work& work = *work_;
  float sum = 0;
  for (int32_t i = 0; i < work.confidences.size(); ++i)
    if (work.detected[i]) sum += work.confidences[i];
  return float(kbs_squash(0.002f * sum / float(work.confidences.size())));
}

// Leaves the graph in the picture's coordinates. The warp still has its types from expectNodes.
void qlf_LocalDetector::deformGraph() {
  Work& work = *work_;
  work.warp.setSrcCluster(work.expected, true);
  work.warp.setDstCluster(work.found, true);
  work.warp.init();
  work.graph.transform2D(work.warp, kgp_ALL_NODES);
  work.graph.transform2D(kts_Float2DAlt(work.toSearchImage).invert(), kgp_ALL_NODES);
}

void qlf_LocalDetector::writeResult(const kgp_SpatialGraph& start, kgp_SpatialGraph& result) {
  kgp_SpatialGraph& graph = work_->graph;
  if (keepInputNodes) appendMissingNodes(graph, start);
  if (shapeMap)
    shapeMap.as<kgp_SpatialMap>().map(graph, result);
  else
    result = graph;
  const kts_Float2DVec pose = refPose();
  result.principalMat = qde_rotationFromAngles({pose.x, pose.y, 0}, qde_TILT_FIRST);
}
