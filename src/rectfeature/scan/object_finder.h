// Finds objects with one rectangle feature. `in` scans the record's grey picture; each `out` writes
// the next window, strongest first (face_queue.h), with the feature's reference points as its
// landmarks. When nothing was found that is the best window, which isn't approved.
//
// The command "set range" takes the smallest and the largest reference distance in pixels, in this
// order, as two floats or as two kbs_FloatObj.
#pragma once

#include "detector/face_queue.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"
#include "rectfeature/feature/integral_image.h"
#include "rectfeature/feature/scan_param.h"

class kpi_RFObjectFinder : public kbs_ObjectImpl<kpi_RFObjectFinder, kpi_Module> {
 public:
  kbs_ObjectRef featureRef;        // a krf_ScanFeature
  krf_ScanParam scanParam;         // The scale step is always the feature's own.
  kbs_IntArr mirrorArr;            // the mirror modes to scan; empty for one plain scan
  kbs_ObjectRef slantDetectorRef;  // optional, a krf_SlantDetector that turns the landmarks
  bool denseSearchIfNoDetection = false;
  float imageBorderFraction = 0;  // a margin on each side, for objects that the edge cuts

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                             kbs_ObjectList& arguments) override;
  void forgetFaces() override { work_->queue.clear(); }
  void resolveRefs() override;
  void clear() override;  // releases both references
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  struct Work {
    qde_FaceQueue queue;
    kim_IntImage integral;
    krf_Border border;
    kts_Float3DVecArr windows;  // in the integral image, with its border
    kbs_FloatArr scores;
    kbs_IntArr mirrorModes;  // empty after a plain scan
  };

  void setRange(float smallest, float largest);
  kgp_SpatialGraph landmarks(int32_t index, int32_t mirrorMode) const;

  kbs_Scratch<Work> work_;
};
