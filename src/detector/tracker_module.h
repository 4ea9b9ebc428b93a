// Puts a tracker into a module list. `in` shows it the next frame; each `out` hands out one of the
// faces that it follows, with its landmarks, box, pose, track id and confidence. When none is left,
// the record is not approved and has the confidence 0.
#pragma once

#include "detector/box_param.h"
#include "detector/face_queue.h"
#include "detector/pose_commands.h"
#include "detector/tracker.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qde_TrackerModule : public kbs_ObjectImpl<qde_TrackerModule, kpi_Module> {
 public:
  kbs_ObjectRef tracker;  // a qde_Tracker
  bool passColorImage = false;
  bool allowRegionChange = false;  // "set region"
  qde_PoseCommands commands;
  bool allowSmoothnessChange = false;  // "set smoothness"
  bool allowQualityChange = false;     // "set quality"
  qde_BoxParam boxParam;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;

  void resolveRefs() override { tracker.resolveRefs(); }
  void forgetFaces() override { queue_->clear(); }
  void releaseBuffers() override { tracker.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  kbs_Scratch<qde_TrackInfoArr> tracks_;
  kbs_Scratch<qde_FaceQueue> queue_;
};
