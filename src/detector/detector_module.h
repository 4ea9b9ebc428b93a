// Puts any face detector into a module list. `in` scans the picture; each `out` hands out the next
// face, strongest first, with its landmarks, box, pose and confidence. When none is left, the
// record is not approved.
#pragma once

#include "detector/face_queue.h"
#include "detector/pose_commands.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qde_DetectorModule : public kbs_ObjectImpl<qde_DetectorModule, kpi_Module> {
 public:
  kbs_ObjectRef detector;  // a qde_Detector
  kts_IntRect scanRegion;  // without area: the whole picture; the command is "set region"
  bool passColorImage = false;
  qde_PoseCommands commands;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;

  void resolveRefs() override { detector.resolveRefs(); }
  void forgetFaces() override { queue_->clear(); }
  void releaseBuffers() override { detector.releaseBuffers(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  kbs_Scratch<qde_DetInfoArr> detections_;
  kbs_Scratch<qde_FaceQueue> queue_;
};
