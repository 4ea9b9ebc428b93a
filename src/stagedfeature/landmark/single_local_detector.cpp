#include "stagedfeature/landmark/single_local_detector.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "graph/graph_merger.h"
#include "graph/graph_pair.h"
#include "image/face_side.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"
#include "stagedfeature/landmark/patch_image_trafo.h"
#include "tensor/scalar_map.h"

KBS_CLASS(qlf_SingleLocalDetector, qde_LocalDetector);

namespace {

// The order in which their weights are summed.
constexpr struct {
  int32_t dx, dy;
} neighbours[] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};

}  // namespace

// Weighted sums over windows; their centres are in pixels of the patch.
struct qlf_SingleLocalDetector::Votes {
  double weight = 0;
  double x = 0;
  double y = 0;
  double logScale = 0;
  int64_t windows = 0;

  void operator+=(const Votes& other) {
    weight += other.weight;
    x += other.x;
    y += other.y;
    logScale += other.logScale;
    windows += other.windows;
  }
};

float qlf_SingleLocalDetector::locateInImage(const kim_Image& image, const kgp_SpatialGraph& start,
                                             kgp_SpatialGraph& result) {
  auto& trafo = imageTrafo.as<qde_ImageTrafo>();
  const auto& classifier = feature.as<qlf_Feature>();
  const auto* confidenceMap = confMap.asOptional<kts_ScalarOperator>();

  kgp_SpatialGraph inPatch;
  Votes votes;
  if (trafo.canPlace(start)) {
    trafo.transform(kim_greyPlane(image), start, work_->pyramid.start(), &inPatch);
    if (maxScale > minScale) votes = scanScales(classifier);
  }

  if (!(votes.weight >= FLT_MIN)) {  // The inverse of less is no float.
    if (&result != &start) result = start;
    return 0;
  }
  const kts_Float3DMat principalMat = start.principalMat;  // the result may be the same graph
  kgp_SpatialGraph placed = placedGraph(classifier, votes);
  carryBack(placed, inPatch, start);
  result = graphMerger ? graphMerger.as<kgp_GraphMerger>().merge(start, placed) : placed;
  result.principalMat = principalMat;  // transform2D adds the map's translation to it

  const float confidence = float(votes.weight / double(votes.windows));
  return confidenceMap ? confidenceMap->map(confidence) : confidence;
}

qlf_SingleLocalDetector::Votes qlf_SingleLocalDetector::scanScales(const qlf_Feature& classifier) {
  const int32_t width = classifier.patchWidth();
  const int32_t height = classifier.patchHeight();
  krt_require(stride >= 1 && scaleStep > 1 && minScale > 0 &&
              qlf_fitsInto(classifier, width, height));
  kim_ScalePyramid& pyramid = work_->pyramid;
  Votes votes;
  for (float scale = minScale; scale < maxScale; scale *= scaleStep) {
    pyramid.setScale(scale);
    if (pyramid.width() < width || pyramid.height() < height) break;
    // A scale below 1 enlarges the patch.
    krt_require(std::max(pyramid.width(), pyramid.height()) <= kim_MAX_FACE_SIDE);
    pyramid.resample(work_->windows.image);
    work_->windows.prepare(width, height);
    votes += scanWindows(classifier, scale);
  }
  return votes;
}

qlf_SingleLocalDetector::Votes qlf_SingleLocalDetector::scanWindows(const qlf_Feature& classifier,
                                                                    float scale) {
  qlf_WindowJudge& windows = work_->windows;
  const int32_t width = classifier.patchWidth();
  const int32_t height = classifier.patchHeight();
  const qlf_StageWeights weights(classifier, stageBase);

  Votes votes;
  const auto vote = [&](int64_t x, int64_t y) {  // returns the number of missed stages
    const qlf_Opinion& opinion = windows.judge(classifier, int32_t(x), int32_t(y));
    const int64_t missed = weights.missedStages(opinion);
    const double weight = weights.weakened(opinion, missed);
    votes.weight += weight;
    votes.x += weight * ((float(x) + float(width) / 2) * scale);
    votes.y += weight * ((float(y) + float(height) / 2) * scale);
    ++votes.windows;
    return missed;
  };
  const int32_t margin = stride / 2;
  for (int64_t y = margin; y <= windows.image.height() - height - margin; y += stride)
    for (int64_t x = margin; x <= windows.image.width() - width - margin; x += stride)
      if (vote(x, y) <= denseStageDrop && margin >= 1)
        for (const auto [dx, dy] : neighbours) vote(x + dx, y + dy);
  votes.logScale = float(std::log(double(scale))) * votes.weight;
  return votes;
}

// The reference graph on the mean window, in the patch.
kgp_SpatialGraph qlf_SingleLocalDetector::placedGraph(const qlf_Feature& classifier,
                                                      const Votes& votes) const {
  const auto share = float(1 / votes.weight);
  const float scale = float(std::exp(share * votes.logScale));
  const kts_Float3DVec corner(float(share * votes.x) - scale * float(classifier.patchWidth()) / 2,
                              float(share * votes.y) - scale * float(classifier.patchHeight()) / 2,
                              0);
  kgp_SpatialGraph graph = refGraph.as<kgp_SpatialGraph>();
  graph.scaleAroundCenter(scale, {}, graph, kgp_ALL_NODES);
  graph.translateAll(corner);
  return graph;
}

// Node i of the start graph is node i in the patch, but left and right may have exchanged their ids
// there. The patch may then show the face mirrored or, when its landmarks lie on a line, upside
// down. Either way the find is mirrored on its way back.
void qlf_SingleLocalDetector::carryBack(kgp_SpatialGraph& placed, kgp_SpatialGraph& inPatch,
                                        const kgp_SpatialGraph& start) const {
  bool exchanged = false;
  for (int32_t i = 0; i < start.nodeCount(); ++i) {
    exchanged |= inPatch.node(i).id != start.node(i).id;
    inPatch.node(i).id = start.node(i).id;
  }
  if (exchanged) {
    const auto& trafo = imageTrafo.as<qlf_PatchImageTrafo>();
    const auto& reference = trafo.refGraph.as<kgp_SpatialGraph>();
    const kts_Float2DMat patch = kgp_alt2D(inPatch, start, kts_RIGID_MIRROR).mat;
    const kts_Float2DMat face = kgp_alt2D(reference, start, kts_RIGID).mat;
    if (patch.det() < 0 || patch.map({1, 0}) * face.map({1, 0}) < 0) {
      const kts_Float2DAlt mirror({0, 0}, {-1, 0, 0, 1});
      inPatch.transform2D(mirror, kgp_ALL_NODES);
      trafo.exchangeSides(placed.transform2D(mirror, kgp_ALL_NODES));
    }
  }
  // A fit that could mirror would turn the face over when its landmarks lie on a line.
  placed.transform2D(kgp_alt2D(inPatch, start, kts_RIGID), kgp_ALL_NODES);
}

void qlf_SingleLocalDetector::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("image trafo = ", imageTrafo);
  io("feature =     ", feature);
  io("stage base =  ", stageBase);
  io("min scale =   ", minScale);
  io("max scale =   ", maxScale);
  io("scale step =  ", scaleStep);
  io("stride =      ", stride);
  io.optional("dense stage drop = ", denseStageDrop);
  io("ref graph =    ", refGraph);
  io.optional("graph merger = ", graphMerger);
  io("conf map =     ", confMap);
}
