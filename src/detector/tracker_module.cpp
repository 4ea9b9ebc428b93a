/*
 * Shows the tracker one frame and then hands out the faces it found, one for each call. inProcess
 * fills tracks_ and starts the queue with their number; outProcess takes the next index from the
 * queue and reads that track. The list must therefore stay unchanged until the queue is used up or
 * cleared.
 */
#include "detector/tracker_module.h"

#include "detector/rotation.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"
#include "pipeline/record_image.h"

KBS_CLASS(qde_TrackerModule, kpi_Module);

void qde_TrackerModule::inProcess() {
  qde_Tracker& follower = tracker.as<qde_Tracker>();
  // Has to come before tracking, which takes its image from this snapshot.
  queue_->takeSnapshot(record_);
  const double time = record_.findObject(kpi_ACQUISITION_TIME) ? record_.acquisitionTime() : -1;
  follower.track(*kpi_recordImage(queue_->snapshot(), passColorImage), time, *tracks_);
  queue_->startInOrder(tracks_->size());
}

void qde_TrackerModule::outProcess() {
  if (queue_->isEmpty()) {
    record_.setApproved(false);
    record_.setConfidence(0);
    return;
  }
  const qde_TrackInfo& face = (*tracks_)[queue_->next()];
  queue_->writeFace(record_, face.graph, boxParam.boxOfGraph(face.graph), face.conf);
  record_.make<kbs_IntObj>(kpi_TRACK_ID).value = face.id;
  // The order must be the one that trackers use for the principal matrix, or a pose with both tilt
  // and pan would come out with other angles.
  qde_writePose(record_, qde_anglesFromRotation(face.graph.principalMat, qde_PAN_FIRST));
}

bool qde_TrackerModule::canExecute(const krt_String& command) const {
  return (allowRegionChange && command == "set region") ||
         (allowSmoothnessChange && command == "set smoothness") ||
         (allowQualityChange && command == "set quality") || commands.accepts(command);
}

std::intptr_t qde_TrackerModule::execute(const krt_String& command, const void* argument) {
  // Enforces the switches for callers that didn't ask first. The last branch below thus gets only
  // commands that `commands` accepts.
  krt_require(canExecute(command));
  qde_Tracker& follower = tracker.as<qde_Tracker>();
  if (command == "set region")
    follower.setRegion(qde_regionArgument(argument));
  else if (command == "set smoothness")
    follower.setSmoothness(kpi_commandArgument<float>(argument));
  else if (command == "set quality")
    follower.setQuality(kpi_commandArgument<float>(argument));
  else
    commands.execute(follower, command, argument);
  return 0;
}

void qde_TrackerModule::fields(kbs_FieldIo& io) {
  io.bareVersion(101);
  io("tracker =                  ", tracker);
  io("pass color image =         ", passColorImage);
  io("allow region change =      ", allowRegionChange);
  commands.fields(io);
  io("allow smoothness change =  ", allowSmoothnessChange);
  io("allow quality change =     ", allowQualityChange);
  io("box param =                ", boxParam);
}
