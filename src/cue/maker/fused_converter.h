// Runs several template makers one after another, and stores their templates as one qfr_FusedCue.
// When one of them leaves no template there is none.
#pragma once

#include "kernel/basic/object_list.h"
#include "pipeline/run_module.h"

class qfr_FusedConverter : public kbs_ObjectImpl<qfr_FusedConverter, kpi_Module> {
 public:
  kbs_ObjectList converterList;  // of kpi_Module

  void forgetFaces() override {
    for (int32_t i = 0; i < converterList.size(); ++i) kpi_forgetFaces(converterList.element(i));
  }
  void resolveRefs() override { converterList.resolveRefs(); }
  void clear() override { converterList.clear(); }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
