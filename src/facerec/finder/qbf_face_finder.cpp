/*
 * Turns a picture into waiting faces and writes them one at a time. Upright or rotated, the scan
 * ends in three parallel lists of windows, activities and angles, which the queue and
 * writeNextFace address by the same index. inProcess must therefore run before outProcess, and
 * nothing may reorder the lists in between.
 */
#include "facerec/finder/qbf_face_finder.h"

#include "bitfeature/scan/detector.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"

KBS_CLASS(qfr_QbfFaceFinder, kpi_Module);

void qfr_QbfFaceFinder::inProcess() {
  auto& scanner = detector.as<qbf_Detector>();
  work_->queue.takeSnapshot(record_);
  const auto& picture = record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  qfr_SlantedWindows& faces = work_->faces;
  if (slant.any()) {
    scanRotated(picture);
  } else {
    scanner.detect(picture, faces.windows, faces.activities);
    faces.setAllUpright();
  }
  work_->queue.startStrongestFirst(faces.activities);
}

void qfr_QbfFaceFinder::scanRotated(const kim_ByteImage& picture) {
  auto& scanner = detector.as<qbf_Detector>();
  qfr_SlantedWindows& faces = work_->faces;
  qfr_SlantedWindows& found = work_->foundInView;
  faces.clear();
  for (int32_t step = 0; step < slant.steps; ++step) {
    const qfr_SlantedView view(picture, slant, step, work_->rotated);
    scanner.detect(view.image(), found.windows, found.activities);
    // Windows from different views can be compared only after this step has mapped them into the
    // picture's coordinates; the suppression below relies on that.
    faces.append(view, found, scanner.patchWidth(), scanner.patchHeight());
  }
  qde_suppressOverlappingWindows(qfr_SAME_FACE_OVERLAP, scanner.patchWidth(), scanner.patchHeight(),
                                 faces.windows, faces.activities, faces.angles);
}

void qfr_QbfFaceFinder::outProcess() {
  if (work_->queue.isEmpty()) return;
  const auto& scanner = detector.as<qbf_Detector>();
  // The graph goes in by value, so placing it leaves the detector's own landmarks alone.
  work_->writeNextFace(record_, scanner.refGraph(), scanner.patchWidth(), scanner.patchHeight());
}

bool qfr_QbfFaceFinder::canExecute(const krt_String& command) const {
  return command == "set range" || qfr_SlantSteps::canExecute(command);
}

std::intptr_t qfr_QbfFaceFinder::execute(const krt_String& command, const void* argument) {
  if (command == "set range") {
    const auto [smallest, largest] = kpi_commandArguments<float, 2>(argument);
    // The range goes straight to the detector, with no copy kept here; 90 and 50 arrive as 90 and
    // 90.
    detector.as<qde_Detector>().setRange(smallest, std::max(smallest, largest));
  } else if (!slant.execute(command, argument)) {
    return kpi_Module::execute(command, argument);
  }
  return 0;
}

void qfr_QbfFaceFinder::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("detector =  ", detector);
  // Version 100 has no slant fields, and slant then keeps the values it had.
  if (version >= 101) slant.fields(io);
}
