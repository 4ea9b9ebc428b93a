// Runs two template makers one after the other, and stores their templates as one qfh_TwinCue.
// When the first leaves no template there is none; when the second removes it, the twin has no
// second cue.
#pragma once

#include "pipeline/run_module.h"

class qfh_TwinConverter : public kbs_ObjectImpl<qfh_TwinConverter, kpi_Module> {
 public:
  kbs_ObjectRef firstMaker;  // both a kpi_Module
  kbs_ObjectRef secondMaker;

  void forgetFaces() override {
    kpi_forgetFaces(firstMaker.object.get());
    kpi_forgetFaces(secondMaker.object.get());
  }
  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
};
