/*
 * Runs a detector once for a picture and then serves its findings one at a time. The search fills
 * detections_ and queues their indices; each later step takes one index and writes that face to
 * the record. The list must therefore stay unchanged while indices are queued.
 */
#include "detector/detector_module.h"

#include "detector/detector.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/record_image.h"

KBS_CLASS(qde_DetectorModule, kpi_Module);

void qde_DetectorModule::inProcess() {
  qde_Detector& finder = detector.as<qde_Detector>();
  queue_->takeSnapshot(record_);
  finder.detect(*kpi_recordImage(queue_->snapshot(), passColorImage), scanRegion, *detections_);
  queue_->startStrongestFirst(*detections_);
}

void qde_DetectorModule::outProcess() {
  if (queue_->isEmpty()) return record_.setApproved(false);
  qde_Detector& finder = detector.as<qde_Detector>();
  // The queue moves on before writeFace runs, which is how writeFace can tell that this was the
  // last face.
  const qde_DetInfo& face = (*detections_)[queue_->next()];
  const kts_FloatRect box = qde_windowRect(face.uls, finder.patchWidth(), finder.patchHeight());
  kgp_SpatialGraph graph;
  float conf = 0;
  // Fetched before writeFace, which clears the snapshot with the last face.
  const krt_TmplPtr<kim_Image> image = kpi_recordImage(queue_->snapshot(), passColorImage);
  if (!finder.graphOf(face, *image, graph, &conf)) krt_fatal();
  queue_->writeFace(record_, graph, box, conf);
  // Replaces the approval that writeFace derived from `conf`: act 0.4 with conf -0.2 is still
  // approved.
  record_.setApproved(face.act > 0);  // the confidence may be that of a landmark detector
  qde_writePose(record_, {face.tilt, face.pan, face.roll});
}

bool qde_DetectorModule::canExecute(const krt_String& command) const {
  return command == "set region" || commands.accepts(command);
}

// A new region is kept here and takes effect at the next search; other commands are passed on with
// the detector.
std::intptr_t qde_DetectorModule::execute(const krt_String& command, const void* argument) {
  if (command == "set region")
    scanRegion = qde_regionArgument(argument);
  else
    commands.execute(detector.as<qde_Detector>(), command, argument);
  return 0;
}

void qde_DetectorModule::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("detector =                 ", detector);
  io.optional("scan region =              ", scanRegion);
  io("pass color image =         ", passColorImage);
  commands.fields(io);
}
