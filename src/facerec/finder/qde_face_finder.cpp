/*
 * Lets a detector scan the picture, covering slanted faces itself or, when it refuses the roll
 * range, through rotated views. Either way the detections end up in work_ in picture coordinates,
 * the queue orders them by activity, and each outProcess takes one index from it and writes graph,
 * box and pose. The landmarks come from the detector's graphOf, or else from its reference graph
 * placed on the window.
 */
#include "facerec/finder/qde_face_finder.h"

#include "detector/angles.h"
#include "detector/pose_commands.h"
#include "detector/rotation.h"
#include "kernel/basic/object_list.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"
#include "pipeline/record_image.h"

KBS_CLASS(qfr_QdeFaceFinder, kpi_Module);

void qfr_QdeFaceFinder::inProcess() {
  qde_Detector& scanner = heldDetector();
  work_->queue.takeSnapshot(record_);
  const krt_TmplPtr<kim_Image> image = kpi_recordImage(record_.items(), allowColor);

  // Takes back a range that an earlier slant may have left in the detector.
  if (!slant.any()) scanner.setRollRange(0, 0);
  // The call both sets the range and tells whether the detector covers it; false leads to
  // scanRotated.
  if (!slant.any() || scanner.setRollRange(slant.startAngle, slant.width()))
    scanner.detect(*image, scanRegion, work_->detections);
  else
    scanRotated(*image);
  work_->queue.startStrongestFirst(work_->detections);
}

void qfr_QdeFaceFinder::scanRotated(const kim_Image& image) {
  // Views are made from a grey picture, and a region given in picture coordinates would not fit a
  // rotated view.
  krt_require(!allowColor && scanRegion.isEmpty());
  qde_Detector& scanner = heldDetector();
  qde_DetInfoArr& detections = work_->detections;
  detections.setSize(0);
  for (int32_t step = 0; step < slant.steps; ++step) {
    const qfr_SlantedView view(kbs_as<kim_ByteImage>(image), slant, step, work_->rotated);
    scanner.detect(view.image(), scanRegion, work_->viewDetections);
    for (qde_DetInfo& face : work_->viewDetections) {
      face.uls = view.inPicture(face.uls, scanner.patchWidth(), scanner.patchHeight());
      // The view's angle replaces whatever roll the detector gave. A face that is upright in a
      // view turned by -22.5 degrees leans by 22.5 in the picture.
      face.roll = -view.degrees();
      detections.append(face);
    }
  }
  // Only now, with the windows of all views in the same coordinates, can a face found at
  // neighbouring angles be recognised as one.
  detections.suppressOverlaps(qfr_SAME_FACE_OVERLAP, scanner.patchWidth(), scanner.patchHeight());
}

void qfr_QdeFaceFinder::outProcess() {
  qde_FaceQueue& queue = work_->queue;
  if (queue.isEmpty()) return;
  const qde_DetInfo& face = work_->detections[queue.next()];
  const kts_Float3DVec pose(face.tilt, face.pan, face.roll);
  qde_Detector& scanner = heldDetector();

  kgp_SpatialGraph graph;
  // When graphOf succeeds, its graph is written as it is, principalMat included.
  if (!scanner.graphOf(face, graph)) {
    placeRefGraph(face, graph);
    graph.principalMat = qde_rotationFromAngles(pose, qde_TILT_FIRST);
  }
  const kts_FloatRect box = qde_windowRect(face.uls, scanner.patchWidth(), scanner.patchHeight());
  queue.writeFace(record_, graph, box, face.act);
  qde_writePose(record_, pose).append(1.0f);
  if (placeGraphListIntoDcr) writeGraphList();
}

// For detectors that place no landmarks themselves.
void qfr_QdeFaceFinder::placeRefGraph(const qde_DetInfo& face, kgp_SpatialGraph& graph) const {
  const qde_Detector& scanner = heldDetector();
  graph = scanner.refGraph(face.gdx);
  qfr_placeOnWindow(graph, face.uls, qde_radians(face.roll), scanner.patchWidth(),
                    scanner.patchHeight());
}

void qfr_QdeFaceFinder::writeGraphList() {
  auto& list = record_.make<kbs_ObjectList>(kpi_GRAPH_LIST);
  list.clear();
  for (const int32_t index : work_->queue.order()) {
    const qde_DetInfo& face = work_->detections[index];
    // Written this way, the test also skips NaN, which act <= 0 would let through.
    if (!(face.act > 0)) continue;
    kgp_SpatialGraph graph;
    if (!heldDetector().graphOf(face, graph)) placeRefGraph(face, graph);
    list.appendEmpty().setClone(graph);
  }
}

bool qfr_QdeFaceFinder::canExecute(const krt_String& command) const {
  return command == "set range" || command == "set region" || command == "set sensitivity" ||
         qfr_SlantSteps::canExecute(command);
}

std::intptr_t qfr_QdeFaceFinder::execute(const krt_String& command, const void* argument) {
  if (command == "set range") {
    const auto [smallest, largest] = kpi_commandArguments<float, 2>(argument);
    heldDetector().setRange(smallest, std::max(smallest, largest));
  } else if (command == "set region") {
    scanRegion = qde_regionArgument(argument);
  } else if (command == "set sensitivity") {
    heldDetector().setSensitivity(kpi_commandArgument<float>(argument));
  } else if (!slant.execute(command, argument)) {
    return kpi_Module::execute(command, argument);
  }
  return 0;
}

void qfr_QdeFaceFinder::releaseBuffers() {
  work_->rotated.clear();
  work_->viewDetections.clearArr();
  work_->queue.clear();
}

void qfr_QdeFaceFinder::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(104);
  io("detector =  ", detector);
  if (version >= 101) slant.fields(io);
  // The checks follow the order in which the fields are stored, not their age, so 104 stands
  // before 102.
  if (version >= 104) io("allow color =           ", allowColor);
  if (version >= 102) io("place graph list into dcr = ", placeGraphListIntoDcr);
  if (version >= 103) io("scan region = ", scanRegion);
}
