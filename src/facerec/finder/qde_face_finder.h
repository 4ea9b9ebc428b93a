// Finds faces with any qde_Detector. `in` scans the record's picture; each `out` writes the next
// face, strongest first (face_queue.h), with its pose. When none is left it writes nothing.
//
// Commands: "set range" (two floats, the eye distances), "set region" (four int32),
// "set sensitivity" (one float), and those of qfr_SlantSteps.
#pragma once

#include "detector/detector.h"
#include "facerec/finder/slant_scan.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qfr_QdeFaceFinder : public kbs_ObjectImpl<qfr_QdeFaceFinder, kpi_Module> {
 public:
  kbs_ObjectRef detector;  // a qde_Detector
  // The detector is asked to cover these angles itself. If it can't, rotated pictures are scanned,
  // and then colour and a scan region are fatal.
  qfr_SlantSteps slant = {.stepAngle = 22.5f};
  bool allowColor = false;
  bool placeGraphListIntoDcr = false;  // Each `out` also writes the graphs of all approved faces.
  kts_IntRect scanRegion;              // without area: the whole picture

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void forgetFaces() override { work_->queue.clear(); }
  void resolveRefs() override { detector.resolveRefs(); }
  void releaseBuffers() override;  // also drops the faces that are still waiting
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  struct Work {
    qde_FaceQueue queue;
    qde_DetInfoArr detections;
    qde_DetInfoArr viewDetections;
    kim_ByteImage rotated;
  };

  qde_Detector& heldDetector() const { return detector.as<qde_Detector>(); }
  void scanRotated(const kim_Image& image);
  void placeRefGraph(const qde_DetInfo& face, kgp_SpatialGraph& graph) const;
  void writeGraphList();

  kbs_Scratch<Work> work_;
};
