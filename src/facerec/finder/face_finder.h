// Finds faces with a rectangle feature. `in` scans the record's grey picture; each `out` writes the
// next face, strongest first (face_queue.h), with the feature's reference points as its landmarks.
//
// Commands: "set range" (two floats, the eye distances) and "set roll" (qfr_SlantSteps), which here
// always needs a step angle.
#pragma once

#include "facerec/finder/slant_scan.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"
#include "rectfeature/feature/integral_image.h"
#include "rectfeature/feature/scan_param.h"

class qfr_FaceFinder : public kbs_ObjectImpl<qfr_FaceFinder, kpi_Module> {
 public:
  kbs_ObjectRef scanFeature;  // a krf_ScanFeature
  float minEyeDistance = 0;   // pixels; never less than the feature is made for
  float maxEyeDistance = 10000;
  float scanImageBorderFraction = 0;  // a margin on each side, for faces that the edge cuts
  bool denseScanIfNoDetection = false;
  qfr_SlantSteps slant;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void forgetFaces() override { work_->queue.clear(); }
  void resolveRefs() override { scanFeature.resolveRefs(); }
  void clear() override { scanFeature.clear(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  krf_ScanParam scanParam() const;
  void scan(const kim_ByteImage& image, krf_Border border, qfr_SlantedWindows& found);
  void scanRotated(const kim_ByteImage& picture, krf_Border border);

  kbs_Scratch<qfr_WindowSearch> work_;
  kbs_Scratch<kim_IntImage> integral_;
};
