/*
 * Searches the landmarks of one image. The start graph gives each node an expected place, the
 * windows around it are scored by the node's own feature, and NodeVotes turns the scores into a
 * position and a confidence. Both go into work_->search, whose later steps deal with outliers and
 * nodes that were not found before the graph is read off. The steps depend on each other's results
 * there, so their order matters.
 */
#include <cfloat>

#include "detector/best_half.h"
#include "detector/rotation.h"
#include "graph/spatial_map.h"
#include "kernel/basic/squash.h"
#include "kernel/runtime/convert.h"
#include "patchfeature/landmark/local_detector.h"

namespace {

// Gathers the scores of the windows that were tried for one node.
class NodeVotes {
 public:
  void add(float activity, int32_t x, int32_t y) {
    // Neighbours that fail at the same stage have the same activity.
    if (activity != lastActivity_) lastScore_ = float(kbs_squash(activity * 0.01f));
    lastActivity_ = activity;
    const kts_Float2DVec corner{float(x), float(y)};
    if (lastScore_ > 0) {
      positiveSum_ += lastScore_;
      weightedCorners_ += {lastScore_ * corner.x, lastScore_ * corner.y};
    }
    // Of equal scores the first window wins. If no window is tried, -FLT_MAX remains and the node
    // counts as not found.
    if (lastScore_ > best_) {
      best_ = lastScore_;
      bestCorner_ = corner;
    }
  }

  // Scores of 0.2, 0.3 and -0.1 give 0.5, the sum of the positive ones; -0.4 and -0.1 give the
  // best, -0.1.
  float confidence() const { return positiveSum_ > 0 ? positiveSum_ : best_; }

  kts_Float2DVec corner(bool weighted) const {
    // Without a positive score there is no weight to divide by, so the best corner serves here
    // too.
    if (!weighted || !(positiveSum_ > 0)) return bestCorner_;
    kts_Float2DVec mean = weightedCorners_;
    return mean *= 1 / positiveSum_;
  }

 private:
  // NaN differs from every number, so the first activity is sure to be scored.
  float lastActivity_ = NAN;
  float lastScore_ = 0;
  float positiveSum_ = 0;
  kts_Float2DVec weightedCorners_;
  float best_ = -FLT_MAX;
  kts_Float2DVec bestCorner_;
};

}  // namespace

// Half the side of the region around a node: patch 20 and scan 12 give 16, so a node expected at
// 100 is searched from 84 to 116. The 64-bit sum cannot overflow.
kts_Float2DVec qpf_LocalDetector::reach() const {
  return {float(int64_t(patchWidth) + scanWidth) * 0.5f,
          float(int64_t(patchHeight) + scanHeight) * 0.5f};
}

float qpf_LocalDetector::locateInGrey(const kim_ByteImage& image, const kgp_SpatialGraph& start,
                                      kgp_SpatialGraph& result) {
  prepareFeatures();
  // Nodes pick their features by index. The check has to follow prepareFeatures, which fills the
  // list; surplus features stay unused.
  krt_require(patchWidth >= 0 && patchHeight >= 0 && work_->features.size() >= nodes.size());
  qde_NodeSearch& search = work_->search;
  if (!search.place(start, refGraph.as<kgp_SpatialGraph>(), nodes, reach())) {
    result = start;
    return 0;
  }
  scanNodes(search.cutOut(image, warpScaleThreshold, interpolatedWarping));

  search.markOutliers(outlierDistance);
  if (resetUndetectedPositions)
    search.resetUndetected();
  else
    search.keepBestHalf();

  kgp_SpatialGraph& located = search.followFoundNodes();
  // Added ahead of the shape map, which therefore gets these nodes as input too.
  if (keepInputNodes) qde_appendMissingNodes(start, located);
  if (const auto* shape = shapeMap.asOptional<kgp_SpatialMap>())
    shape->map(located, result);
  else
    result = located;
  // Set last, since both branches above write the whole result.
  result.principalMat = qde_rotationFromAngles(refAngles, qde_TILT_FIRST);
  return qde_foundNodesConfidence(search.scores);
}

void qpf_LocalDetector::scanNodes(const kim_ByteImage& workImage) {
  qpf_LocalScanner& scanner = work_->scanner;
  scanner.patchWidth = patchWidth;
  scanner.patchHeight = patchHeight;
  scanner.setImage(workImage);
  for (int32_t node = 0; node < nodes.size(); ++node) scanNode(node);
}

void qpf_LocalDetector::scanNode(int32_t node) {
  qde_NodeSearch& search = work_->search;
  qpf_LocalScanner& scanner = work_->scanner;
  const kts_Float2DVec low = search.expected[node] - reach();
  const kts_Float2DVec high = search.expected[node] + reach();
  scanner.setRegion({krt_roundToInt32(low.x), krt_roundToInt32(low.y), krt_roundToInt32(high.x),
                     krt_roundToInt32(high.y)});

  const auto& feature = work_->features.elementAs<qpf_Feature>(node);
  const float minVar = qpf_contrastThreshold({patchWidth, patchHeight}, minContrast);
  NodeVotes votes;
  for (const float activity : scanner.regionActivities(feature, minVar)) {
    votes.add(activity, scanner.x(), scanner.y());
    // Moves on only after the vote, so that x() and y() belong to the activity just added.
    scanner.next(1);
  }

  // Votes hold upper left corners, nodes are patch centres: corner (90, 80) of a 20x20 patch means
  // (100, 90).
  const kts_Float2DVec toCentre(0.5f * float(patchWidth), 0.5f * float(patchHeight));
  search.found[node] = votes.corner(weightedPosition) + toCentre;
  search.scores[node] = votes.confidence();
}
