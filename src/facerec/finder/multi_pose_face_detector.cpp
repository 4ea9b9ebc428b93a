/*
 * Scans a picture once per pose, merges the detections into one list and writes them one by one.
 * prepare has to run before the first scan, because it collects the graphs that outProcess looks
 * up by gdx; reset only clears a flag, and the next inProcess prepares again. The queue hands out
 * places in work_->detections, so that list must stay as mergePoses left it until the faces are
 * out.
 */
#include "facerec/finder/multi_pose_face_detector.h"

#include <algorithm>

#include "detector/angles.h"
#include "detector/pose_commands.h"
#include "detector/rotation.h"
#include "kernel/runtime/object_class.h"
#include "patchfeature/scan/pyramid_sat_detector.h"
#include "pipeline/command_argument.h"

KBS_CLASS(qfr_MultiPoseFaceDetector, kpi_Module);

void qfr_MultiPoseFaceDetector::prepare() {
  auto& detector = detectorRef.as<qpf_PyramidSatDetector>();
  krt_require(bool(detector.settings.feature));
  detector.prepareFeatures();
  // A detection's gdx is an index into this list, so graphs from an earlier run must not stay in
  // front.
  work_->poseGraphs.clear();
  for (int32_t pose = 0; pose < detector.poseCount(); ++pose)
    detector.collectPoseGraphs(pose, work_->poseGraphs);
  work_->prepared = true;
}

void qfr_MultiPoseFaceDetector::inProcess() {
  if (!work_->prepared) prepare();
  work_->queue.takeSnapshot(record_);
  detectAllPoses(record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE));
  qde_DetInfoArr& faces = work_->detections;
  mergePoses(faces);
  // The first face is negative only if all are: the list is sorted, and a face that takes over has
  // a positive activity. Then just the best guess is offered: -0.2 and -0.5 give one face, 0.3 and
  // -0.1 give both.
  const bool onlyGuesses = faces.size() > 0 && faces[0].act < 0;
  work_->queue.startInOrder(onlyGuesses ? 1 : faces.size());
}

void qfr_MultiPoseFaceDetector::detectAllPoses(const kim_ByteImage& picture) {
  auto& detector = detectorRef.as<qpf_PyramidSatDetector>();
  // Set for each picture in both cases, so that no earlier roll range lingers in the detector.
  // Nothing here scans rotated pictures instead, so a range that the detector refuses is fatal.
  if (slant.any())
    krt_require(detector.setRollRange(slant.startAngle, slant.width()));
  else
    detector.setRollRange(0, 0);

  const bool scalesEachPose = refDistanceScale.size() == detector.poseCount();
  work_->detections.setSize(0);
  for (int32_t pose = 0; pose < detector.poseCount(); ++pose) {
    // With three poses, factors 1, 1, 1.5 and a minimum of 40, the poses start at 40, 40 and 60;
    // with only two factors all start at 40.
    const float factor = scalesEachPose ? refDistanceScale[pose] : 1;
    detector.setPoseRange(pose, minRefDistance * factor, maxRefDistance);
    detector.detectPose(pose, picture, scanRegion, work_->poseDetections);
    work_->detections.append(work_->poseDetections);
  }
}

void qfr_MultiPoseFaceDetector::mergePoses(qde_DetInfoArr& detections) const {
  // This must precede the sorting: with a factor of 2 a frontal 0.4 becomes 0.8 and goes ahead of
  // a turned face at 0.6.
  for (qde_DetInfo& face : detections)
    if (face.tilt == 0 && face.pan == 0) face.act *= frontalAdjustFactor;

  // At scale 1 and a threshold of 0.25, two windows must share more than 196 of their 784. Shifted
  // sideways by 20 they share 8 * 28 = 224 and merge; by 21 they share exactly 196 and both stay.
  const qde_OverlapTest overlap = {overlapThreshold, windowSide, windowSide};
  qde_DetInfoArr kept;
  for (const int32_t index : detections.sortByAct(kbs_DESCENDING)) {
    const qde_DetInfo& face = detections[index];
    qde_DetInfo* rival = std::find_if(kept.begin(), kept.end(), [&](const qde_DetInfo& stronger) {
      return overlap(face.uls, stronger.uls);
    });
    // A frontal face that takes over keeps the rival's place in the order, even ahead of stronger
    // faces. Later detections are then compared with its window.
    if (rival == kept.end())
      kept.append(face);
    else if (frontalTakeOver && rival->pan != 0 && face.pan == 0 && face.act > 0)
      *rival = face;
  }
  detections = kept;
}

void qfr_MultiPoseFaceDetector::outProcess() {
  qde_FaceQueue& queue = work_->queue;
  if (queue.isEmpty()) return;
  const qde_DetInfo& face = work_->detections[queue.next()];
  const kts_Float3DVec pose(face.tilt, face.pan, face.roll);

  kgp_SpatialGraph graph = work_->poseGraphs.elementAs<kgp_SpatialGraph>(face.gdx);
  qfr_placeOnWindow(graph, face.uls, qde_radians(face.roll), windowSide, windowSide);
  graph.principalMat = qde_rotationFromAngles(pose, qde_TILT_FIRST);
  queue.writeFace(record_, graph, qde_windowRect(face.uls, windowSide, windowSide), face.act);
  qde_writePose(record_, pose).append(1.0f);
}

bool qfr_MultiPoseFaceDetector::canExecute(const krt_String& command) const {
  return command == "set range" || command == "set region" || qfr_SlantSteps::canExecute(command);
}

std::intptr_t qfr_MultiPoseFaceDetector::execute(const krt_String& command, const void* argument) {
  if (command == "set range") {
    const auto [smallest, largest] = kpi_commandArguments<float, 2>(argument);
    minRefDistance = smallest;
    maxRefDistance = largest;
    reset();
  } else if (command == "set region") {
    scanRegion = qde_regionArgument(argument);
  } else if (!slant.execute(command, argument)) {
    return kpi_Module::execute(command, argument);
  }
  return 0;
}

void qfr_MultiPoseFaceDetector::releaseBuffers() {
  work_->queue.clear();
  if (auto* detector = kbs_maybe<qpf_PyramidSatDetector>(detectorRef.object.get()))
    detector->releaseBuffers();
}

void qfr_MultiPoseFaceDetector::fields(kbs_FieldIo& io) {
  const int32_t version = io.version(103);
  io("detector ref = ", detectorRef);
  io("ref distance scale = ", refDistanceScale);
  io("overlap threshold = ", overlapThreshold);
  io("frontal adjust factor = ", frontalAdjustFactor);
  slant.fields(io);
  if (version >= 102) {
    io("scan region = ", scanRegion);
    io("frontal take over = ", frontalTakeOver);
  }
  if (version >= 103) {
    io("min ref distance = ", minRefDistance);
    io("max ref distance = ", maxRefDistance);
  }
  // Comes last because it needs the detector that was read above.
  if (io.reading()) prepare();
}
