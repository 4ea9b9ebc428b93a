/*
 * Lets bit-feature detectors move the landmarks in the record and takes over their confidence. The
 * landmarks are changed in place, and the optional front graph is warped only afterwards, so it
 * follows the refined positions. The principal matrix comes out as it went in.
 */
#include "facerec/landmarker/qbf_landmarker.h"

#include "bitfeature/landmark/local_detector.h"
#include "graph/graph_pair.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"

KBS_CLASS(qfr_QbfLandmarker, kpi_Module);

void qfr_QbfLandmarker::inProcess() {
  if (kpi_hasNoFace(record_)) return;
  const auto& image = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  auto& landmarks = record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  const kts_Float3DMat principalMat = landmarks.principalMat;
  const float confidence = locate(image, landmarks);
  landmarks.principalMat = principalMat;  // the detectors add their warps' translation to it
  if (frontGraph) {
    // The warp changes the graph, so it works on a copy and the module's own one stays fit for the
    // next face.
    kgp_SpatialGraph graph = frontGraph.as<kgp_SpatialGraph>();
    kgp_warpOnto(graph, landmarks);
    record_.make<kgp_SpatialGraph>(kpi_FACADE_GRAPH) = graph;
  }
  record_.setConfidence(confidence);
  record_.setApproved(true);
}

float qfr_QbfLandmarker::locate(const kim_ByteImage& image, kgp_SpatialGraph& landmarks) {
  if (auto* single = kbs_maybe<qbf_LocalDetector>(detector.object.get()))
    return single->locate(image, landmarks, landmarks);

  auto& members = detector.as<kbs_ObjectCollection>();
  // Without members the landmarks stay as they are, and the face is approved with confidence 0.
  // Otherwise confidences of 0.6 and 0.8 give 0.7, while the landmarks are those of the last
  // member.
  if (members.size() == 0) return 0;
  float sum = 0;
  for (int32_t position = 0; position < members.size(); ++position) {
    auto& member = members.elementAs<qbf_LocalDetector>(members.idAt(position));
    sum += member.locate(image, landmarks, landmarks);
  }
  return sum / float(members.size());
}

void qfr_QbfLandmarker::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("detector =  ", detector);
  io("front graph = ", frontGraph);
}
