/*
 * Refines the landmarks in the record with a local detector and then, where these are set up,
 * estimates the pose and makes a graph for the application. The order matters: the pose is
 * estimated from the refined landmarks and stored in their principal matrix, which the front graph
 * then uses. Old files are converted while they are read, so `inProcess` needs to know only one
 * kind of detector.
 */
#include "facerec/landmarker/qde_landmarker.h"

#include <cmath>

#include "detector/local_detector_combinators.h"
#include "detector/pose_estimator.h"
#include "detector/rotation.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/landmark/local_detector.h"
#include "pipeline/no_face.h"
#include "pipeline/record_image.h"

KBS_CLASS(qfr_QdeLandmarker, kpi_Module);

namespace {

// A negative confidence has no fractional power and then stays as it is.
float raised(float confidence, float exponent) {
  // An exponent of 0.5 turns 0.64 into 0.8, while -0.2 would give NaN and stays -0.2.
  const double power = std::pow(double(confidence), double(exponent));
  return std::isnan(power) ? confidence : float(power);
}

// Old files list the detectors in a bare collection. One that is a collection itself holds the
// parts of a patch-feature detector.
kbs_ObjectRef sequenceOf(const kbs_ObjectCollection& detectors) {
  // The sequence keeps the order of the collection, since each detector starts from the landmarks
  // that the previous one left.
  qde_LocalDetectorSequence result;
  for (int32_t position = 0; position < detectors.size(); ++position) {
    const auto& element = detectors.elementAs<kbs_Object>(detectors.idAt(position));
    kbs_ObjectRef& member = result.sequence.appendEmpty();
    if (element.isKindOf(kbs_ObjectCollection::descriptor()))
      member.setClone(qpf_LocalDetector(element));
    else
      member.setClone(kbs_as<qde_LocalDetector>(element));
  }
  return kbs_ObjectRef(result);
}

}  // namespace

void qfr_QdeLandmarker::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const krt_TmplPtr<kim_Image> image = kpi_recordImage(record_.items(), allowColor);
  auto& landmarks = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  const float confidence = detector.as<qde_LocalDetector>().locate(*image, landmarks, landmarks);
  if (poseEstimator) estimatePose(*image, landmarks);
  if (frontGraph) writeFrontGraph(landmarks);
  record_.setConfidence(raised(confidence, confExp));
  record_.setApproved(true);
}

void qfr_QdeLandmarker::estimatePose(const kim_Image& image, kgp_SpatialGraph& landmarks) {
  kts_Float3DMat rotation;
  poseEstimator.as<qde_PoseEstimator>().estimate(image, landmarks, rotation);
  // The matrix and the angles in the record come from the same rotation and must change together.
  landmarks.principalMat = rotation;
  record_.make<kts_FloatVec>(kpi_POSE_INFO) =
      qde_toFloatVec(qde_anglesFromRotation(rotation, qde_PAN_FIRST));
}

void qfr_QdeLandmarker::writeFrontGraph(const kgp_SpatialGraph& landmarks) {
  kgp_SpatialGraph graph = frontGraph.as<kgp_SpatialGraph>();
  // A graph with depth is first turned about its own centre into the pose of the face; the warp
  // then puts it in place. Without a pose estimator the matrix is the one that the landmarks have
  // after the detector ran.
  if (depthFrontGraph)
    graph.transformAroundCenter(landmarks.principalMat, graph.center(kgp_ALL_NODES), graph,
                                kgp_ALL_NODES);
  kgp_warpOnto(graph, landmarks);
  graph.principalMat = landmarks.principalMat;
  record_.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH) = graph;
}

void qfr_QdeLandmarker::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(105);
  io("detector =        ", detector);
  // Fields that a file's version lacks keep their values. Version 102, for example, has the
  // detector, the front graph and the exponent, but not the other three.
  if (version >= 104) io("pose estimator =  ", poseEstimator);
  io("front graph =     ", frontGraph);
  if (version >= 105) io("depth front graph = ", depthFrontGraph);
  if (version >= 101) io("conf exp =        ", confExp);
  if (version >= 103) io("allow color =     ", allowColor);
  // The sequence is built completely from clones before it is assigned, because the assignment
  // replaces the collection that `detectors` points to.
  if (version <= 101)
    if (const auto* detectors = kbs_maybe<kbs_ObjectCollection>(detector.object.get()))
      detector = sequenceOf(*detectors);
}
