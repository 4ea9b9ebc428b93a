// Each frame is warped through the window's map of the frame before. In the window every point
// moves to where the phases of its last jet are found again. Then the window is moved so that the
// points are back at their first places, and the first graph is moved as the window has since then.
#include "facerec/tracker/gabor_flow.h"

#include "detector/rotation.h"
#include "facerec/tracker/version_line.h"
#include "graph/graph_pair.h"
#include "image/preprocess/warp.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qtr_GaborFlow, qtr_Flow);

namespace {

constexpr float samplingDistance = 2;
// Real models have a window of some dozen pixels and a few iterations. Both are paid for with every
// face and frame, so a damaged number must not pass.
constexpr int32_t maxWorkWidth = 2048;
constexpr int32_t maxDispIterations = 1000;

constexpr int32_t leastPointsOfMotion = 3;

kts_Float2DAlt chained(const kts_Float2DAlt& first, const kts_Float2DAlt& second) {
  return {second.map(first.vec), second.mat * first.mat};
}

// Depth grows with the size of the face.
kts_Float3DAlt withDepth(const kts_Float2DAlt& motion) {
  kts_Float3DAlt map(motion);
  map.mat.m22 = std::sqrt(std::max(0.0f, motion.mat.det()));
  return map;
}

}  // namespace

// With the tilt and pan of the face, but without its roll: the window turns along with it.
kgp_SpatialGraph qtr_GaborFlow::referenceInWindow(const kts_Float3DMat& pose) const {
  kgp_SpatialGraph reference(refGraph.as<kgp_Graph>());
  const auto centre = [&] { return reference.center(kgp_ALL_NODES); };
  const kts_Float3DVec angles = qde_anglesFromRotation(pose, qde_PAN_FIRST);
  const kts_Float3DMat rotation = qde_rotationFromAngles({angles.x, angles.y, 0}, qde_TILT_FIRST);
  reference.transformAroundCenter(rotation, centre(), reference, kgp_ALL_NODES);
  const float distance = refDistance.compute(reference);
  krt_require(distance > 0);
  reference.scaleAroundCenter(refDistance.value / distance, centre(), reference, kgp_ALL_NODES);
  const int64_t middle = workWidth >> 1;
  reference.translateAll(kts_Float3DVec(float(middle), float(middle + yOffs), 0) - centre());
  return reference;
}

void qtr_GaborFlow::lookAt(const kim_Image& image) {
  krt_require(workWidth >= 1 && workWidth <= maxWorkWidth);
  kim_warp(state_->window, kim_greyPlane(image), state_->toWindow, workWidth, workWidth,
           state_->warpBuffer, samplingDistance, true);
  state_->jetImage.setImage(state_->window, gaborParam);
}

void qtr_GaborFlow::init(const kim_Image& image, const kgp_SpatialGraph& graph) {
  State& state = *state_;
  state.startGraph = graph;
  state.startToWindow = state.toWindow =
      kgp_alt2D(graph, referenceInWindow(graph.principalMat), kts_RIGID_MIRROR);
  lookAt(image);
  state.points = initCluster;
  state.jetImage.cues(state.points, state.startJets);
  state.jets = state.startJets;
  state.started = true;
}

// Returns the similarity that came with the last estimate.
float qtr_GaborFlow::followPoint(int32_t index, kts_Float2DVec& point) const {
  const kgc_APhCue& lastJet = state_->jets.element(index);
  kts_Float2DVec displacement;
  float similarity = 0;
  for (int32_t i = 0; i < dispIterations; ++i) {
    similarity = lastJet.dispSimilarity(state_->jetImage.cueAt(point), displacement);
    point += displacement;
  }
  return similarity;
}

void qtr_GaborFlow::followPoints() {
  krt_require(dispIterations <= maxDispIterations);
  kge_Cluster2D& points = state_->points;
  kge_Cluster2D foundFrom, foundAt;
  kbs_IntArr notFound;
  for (int32_t i = 0; i < points.size(); ++i) {
    kts_Float2DVec point = points[i];
    if (followPoint(i, point) >= simThr) {
      foundFrom.append(points[i]);
      foundAt.append(point);
      points[i] = point;
    } else {
      notFound.append(i);
    }
  }
  if (foundAt.size() < leastPointsOfMotion) return;
  const kts_Float2DAlt motion = foundFrom.alt(foundAt, kts_RIGID);
  for (const int32_t i : notFound) points[i] = motion.map(points[i]);
}

float qtr_GaborFlow::similarityToStart() const {
  const int32_t count = state_->points.size();
  float sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    kts_Float2DVec displacement;
    sum += state_->startJets.element(i).dispSimilarity(state_->jets.element(i), displacement);
  }
  return count > 0 ? sum / float(count) : 0;
}

void qtr_GaborFlow::realignWindow() {
  const kts_Float2DAlt back = state_->points.alt(initCluster, trackType);
  state_->toWindow = chained(state_->toWindow, back);
  state_->points.transform(back);
}

float qtr_GaborFlow::track(const kim_Image& image, kgp_SpatialGraph& out) {
  State& state = *state_;
  lookAt(image);
  if (!state.started) return 0;
  followPoints();
  state.jetImage.cues(state.points, state.jets);
  const float similarity = similarityToStart();
  realignWindow();

  const kts_Float2DAlt motion =
      chained(state.startToWindow, kts_Float2DAlt(state.toWindow).invert());
  out = state.startGraph;
  out.transform(withDepth(motion), out, kgp_ALL_NODES);
  return similarity + confOffset;
}

void qtr_GaborFlow::fields(kbs_FieldIo& io) {
  const int32_t version = qtr_versionOnceRepeated(io, descriptor(), 101);
  io("gabor param =     ", gaborParam);
  io("ref graph =       ", refGraph);
  refDistance.field(io, "ref distance =    ", version <= 100);
  io("work width =      ", workWidth);
  io("y offs =          ", yOffs);
  io("init cluster =    ", initCluster);
  io("disp iterations = ", dispIterations);
  io("sim thr =         ", simThr);
  io("conf offset =     ", confOffset);
  if (version > 100) io("track type =      ", trackType, kts_altTypeNames);
}
