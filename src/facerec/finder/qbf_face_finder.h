// Finds faces with a bit-feature detector. `in` scans the record's grey picture; each `out` writes
// the next face, strongest first (face_queue.h), without a pose. When none is left it writes
// nothing.
//
// Commands: "set range" (two floats, the eye distances) and those of qfr_SlantSteps.
#pragma once

#include "facerec/finder/slant_scan.h"
#include "kernel/basic/scratch.h"
#include "pipeline/module.h"

class qfr_QbfFaceFinder : public kbs_ObjectImpl<qfr_QbfFaceFinder, kpi_Module> {
 public:
  kbs_ObjectRef detector;  // a qbf_Detector
  qfr_SlantSteps slant;

  bool canExecute(const krt_String& command) const override;
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  void forgetFaces() override { work_->queue.clear(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  void scanRotated(const kim_ByteImage& picture);

  kbs_Scratch<qfr_WindowSearch> work_;
};
