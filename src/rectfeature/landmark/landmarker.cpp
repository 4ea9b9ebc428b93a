/*
 * Takes the picture and the landmarks from the record, searches for each landmark of the model and
 * writes the refined graph back. inProcess may first sample the face into a work image; from then
 * on all coordinates are those of the work image, until write maps the results back. locate
 * searches, fits a warp from the model to the trusted finds and applies it to the reference graph.
 * correctShape then adjusts the result if there is a shape model. work_ holds the image buffers
 * between calls, and each face overwrites the integral image.
 */
#include "rectfeature/landmark/landmarker.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "detector/best_half.h"
#include "detector/pose_geometry.h"
#include "graph/graph_pair.h"
#include "graph/linear_shape_model.h"
#include "image/face_side.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "rectfeature/feature/integral_image.h"
#include "rectfeature/landmark/local_search.h"

KBS_CLASS(kpi_RFLandmarker, kpi_Module);

namespace {

// Maps the frame of `from` to that of `to`. The fit may mirror, and locate relies on this: it
// recognises a mirrored face by the negative determinant.
kge_RBFMap2D warpBetween(const kgp_SpatialGraph& from, const kgp_SpatialGraph& to) {
  return kgp_rbfMap2D(from, to, kts_RIGID_MIRROR, kge_RBF_LINEAR);
}

// The located graph, or the stand-in for it if the model has one.
kgp_SpatialGraph graphToWrite(const kgp_SpatialGraph& located, const kbs_ObjectRef& standIn) {
  if (!standIn) return located;
  kgp_SpatialGraph graph = standIn.as<kgp_SpatialGraph>();
  graph.transform2D(warpBetween(graph, located), kgp_ALL_NODES);
  return graph;
}

// Best first: those that were found, and at least the better half. A score of -1 means that no
// window was accepted, so there is no place to trust.
kbs_IntArr trustedLandmarks(const kbs_FloatArr& scores) {
  kbs_IntArr trusted = qde_bestHalfAboveZero(scores);
  // The order is best first, so scores of -1 can only be at the end. Of the scores 0.3, -1, -1, -1
  // the better half is two landmarks, and this leaves the first alone. If all are -1, nothing
  // remains.
  while (trusted.size() > 0 && scores[trusted[trusted.size() - 1]] == -1)
    trusted.resize(trusted.size() - 1);
  return trusted;
}

}  // namespace

void kpi_RFLandmarker::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const auto& model = featureRef.as<krf_LocalFeatureSet>();
  const kim_ByteImage* image = &record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  kgp_SpatialGraph start = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  const kts_Float3DMat principalMat = start.principalMat;

  std::optional<kts_Float2DAlt> backToPicture;
  if (workWidth != noWorkImage) {
    kts_Float2DAlt toWork = mapToWorkImage(model, start);
    work_->image.sampleAffine(*image, toWork, workWidth, workWidth);
    image = &work_->image;
    // The landmarks have to follow the picture into the work image, since the search below takes
    // its expected places from them.
    start.transform2D(toWork, kgp_ALL_NODES);
    backToPicture = toWork.invert();
  }
  krf_integralImage(*image, work_->integral);

  kgp_SpatialGraph located;
  const float confidence = locate(model, work_->integral, start, located);
  if (pcaMapRef) correctShape(located, located);

  // Each call converts its own copy and leaves `located` in the searched image's frame, so the
  // second call starts from the same graph as the first.
  const auto write = [&](int32_t id, const kbs_ObjectRef& standIn) {
    auto& item = record_.make<kgp_SpatialGraph>(id) = graphToWrite(located, standIn);
    if (backToPicture) item.transform2D(*backToPicture, kgp_ALL_NODES);
    item.principalMat = principalMat;  // transform2D adds the map's translation to it
  };
  write(kpi_MAIN_SPATIAL_GRAPH, outGraphRef);
  write(kpi_FACADE_GRAPH, frontGraphRef);
  record_.setConfidence(confidence);
  record_.setApproved(true);
}

// Fits the landmarks to the model's graph, after that has been scaled to workEyeDistance and
// centred in the square. For a side of 128 the centre goes to (64, 64).
kts_Float2DAlt kpi_RFLandmarker::mapToWorkImage(const krf_LocalFeatureSet& model,
                                                const kgp_SpatialGraph& landmarks) const {
  kgp_SpatialGraph target = model.refGraph();
  normaliseRefGraph(target, workEyeDistance);
  const float middle = float(workWidth >> 1);
  target.translateAll(kts_Float3DVec(middle, middle, 0) - target.center(kgp_ALL_NODES));
  return kgp_alt2D(landmarks, target, kts_RIGID_MIRROR);
}

void kpi_RFLandmarker::normaliseRefGraph(kgp_SpatialGraph& graph, float eyeDistance) {
  const float distance = qde_nodeDistance(graph, 0, 1);
  krt_require(distance != -1);
  // A distance of 40 and a wanted one of 60 give a factor of 1.5. If both nodes coincide, the
  // graph keeps its size, as there is nothing to divide by.
  const float factor = distance > 0 ? eyeDistance / distance : 1;
  graph.scaleAroundCenter(factor, graph.center(kgp_ALL_NODES), graph, kgp_ALL_NODES);
}

float kpi_RFLandmarker::locate(const krf_LocalFeatureSet& model, const kim_IntImage& integral,
                               const kgp_SpatialGraph& start, kgp_SpatialGraph& result) const {
  const int32_t count = model.localList.size();
  krt_require(count > 0);
  kge_RBFMap2D warp = warpBetween(model.refGraph(), start);
  const float det = warp.alt().mat.det();
  // The determinant of a map that scales evenly is the square of its scale: -0.25 means half the
  // size, mirrored.
  const float scale = std::sqrt(std::fabs(det));
  // A mirrored face is compared with the mirrored model. A fit that could mirror would turn the
  // face over when the found landmarks lie nearly on a line, such as the corners of the eyes.
  const kts_Float2DAlt toSide({0, 0}, {det < 0 ? -1.0f : 1.0f, 0, 0, 1});

  kge_Cluster2D inModel, expected, found;
  kbs_FloatArr scores(count);
  for (int32_t i = 0; i < count; ++i) {
    const krf_LocalFeatureSet::Entry entry = model.entry(i);
    const kts_Float2DVec centre = warp.mapVec(entry.position);
    const kts_Float3DVec best =
        krf_localSearch(integral, entry.feature, {centre.x, centre.y, scale * entry.scale},
                        entry.range, entry.step, &scores[i]);
    inModel.append(toSide.map(entry.position));
    expected.append(centre);
    found.append(kts_Float2DVec(best));
  }

  const float confidence = confidenceOf(scores);
  const kbs_IntArr trusted = trustedLandmarks(scores);
  const kge_Cluster2D from = qde_selectPoints(expected, trusted);
  const kge_Cluster2D to = qde_selectPoints(found, trusted);
  result = model.refGraph();
  if (std::min(from.spread(), to.spread()) < 1) {  // One place tells neither size nor roll.
    result.transform2D(warp, kgp_ALL_NODES);
    // A confidence above 0 means that at least one score was above 0, so there is a first, best
    // find to follow. Size and roll stay those of the start; with nothing found, so does the
    // place.
    if (confidence > 0) result.translate2D(to[0] - from[0], kgp_ALL_NODES);
    return confidence;
  }
  // Only trusted pairs shape the new fit, but it moves the whole reference graph, including the
  // nodes of landmarks that were not found.
  warp.setAltType(kts_RIGID);
  warp.setSrcCluster(qde_selectPoints(inModel, trusted), true);
  warp.setDstCluster(to, true);
  warp.init();
  // toSide has to come first, because the warp was fitted to model points that had already gone
  // through it.
  result.transform2D(toSide, kgp_ALL_NODES).transform2D(warp, kgp_ALL_NODES);
  return confidence;
}

// If 8 of 10 landmarks were found, the share is 0.8. With softConfidence and a score of 0.5 for
// each of the 8, the mean strength is 2 and the result 0.8 + (2 - 1) / 10 = 0.9. Weak finds count
// 0.99 each, which gives 0.799, so they cost very little. The result can exceed 1 when all are
// found with high scores.
float kpi_RFLandmarker::confidenceOf(const kbs_FloatArr& scores) const {
  constexpr float scoreFactor = 4, leastStrength = 0.99f;  // of a landmark that was found
  const int32_t found = scores.countGreater(0);
  if (found == 0) return 0;
  const float share = float(found) / float(scores.size());
  if (!softConfidence) return share;

  float strength = 0;
  for (const float score : scores)
    if (score > 0) strength += std::max(leastStrength, scoreFactor * score);
  return float(share + (strength / float(found) - 1.0) / scores.size());
}

void kpi_RFLandmarker::correctShape(const kgp_SpatialGraph& in, kgp_SpatialGraph& out) const {
  kgp_LinearShapeModel::of(pcaMapRef.as<kbs_Object>()).correct(in, dimPcaSubSpace, out);
}

void kpi_RFLandmarker::resolveRefs() {
  for (kbs_ObjectRef* ref : {&featureRef, &pcaMapRef, &outGraphRef, &frontGraphRef})
    ref->resolveRefs();
}

void kpi_RFLandmarker::clear() {
  for (kbs_ObjectRef* ref : {&featureRef, &pcaMapRef, &outGraphRef, &frontGraphRef}) ref->clear();
}

void kpi_RFLandmarker::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(103);
  io("feature ref = ", featureRef);
  io("pca map ref = ", pcaMapRef);
  io("dim pca sub space = ", dimPcaSubSpace);
  // Older data lacks these fields, and reading it leaves the members at the values they had.
  if (version >= 101) {
    io("out graph ref = ", outGraphRef);
    io("front graph ref = ", frontGraphRef);
  }
  if (version >= 102) {
    io("work width =        ", workWidth);
    io("work eye distance = ", workEyeDistance);
  }
  if (version >= 103) io("soft confidence = ", softConfidence);
  if (io.reading())
    krt_require(workWidth == noWorkImage || (workWidth >= 1 && workWidth <= kim_MAX_FACE_SIDE));
}
