// Finds faces at several head poses with a qpf_PyramidSatDetector. `in` scans the record's grey
// picture once for each pose and merges what shows the same face; each `out` writes the next face
// (face_queue.h) with its pose and that pose's landmarks. When none is left it writes nothing.
//
// Commands: "set range" (two floats, taken as they come), "set region" (four int32), and those of
// qfr_SlantSteps.
#pragma once

#include "facerec/finder/slant_scan.h"
#include "kernel/basic/object_list.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qfr_MultiPoseFaceDetector : public kbs_ObjectImpl<qfr_MultiPoseFaceDetector, kpi_Module> {
 public:
  static constexpr int32_t windowSide = 28;  // at scale 1, whatever the detector's patch size is

  kbs_ObjectRef detectorRef;      // Reading is fatal without a detector that has features.
  kbs_FloatArr refDistanceScale;  // factors for minRefDistance; ignored unless each pose has one
  float overlapThreshold = 0.25f;
  float frontalAdjustFactor = 2;                // for the activity of faces without tilt and pan
  qfr_SlantSteps slant = {.stepAngle = 22.5f};  // The detector itself must be able to cover them.
  kts_IntRect scanRegion;                       // without area: the whole picture
  // An approved face without pan replaces the stronger one with pan that it overlaps.
  bool frontalTakeOver = false;
  float minRefDistance = 0;  // pixels
  float maxRefDistance = -1;

  // Favours the frontal detections, and keeps of those that overlap the strongest, in that order.
  void mergePoses(qde_DetInfoArr& detections) const;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void reset() override { work_->prepared = false; }
  void forgetFaces() override { work_->queue.clear(); }
  void releaseBuffers() override;  // also drops the faces that are still waiting
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  struct Work {
    bool prepared = false;
    kbs_ObjectList poseGraphs;  // by a detection's gdx
    qde_FaceQueue queue;
    qde_DetInfoArr detections;
    qde_DetInfoArr poseDetections;
  };

  void prepare();
  void detectAllPoses(const kim_ByteImage& picture);

  kbs_Scratch<Work> work_;
};
