#include "cue/maker/twin_converter.h"

#include "cue/composite/twin_cue.h"
#include "cue/maker/template_maker.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_TwinConverter, kpi_Module);

void qfh_TwinConverter::inProcess() {
  const int32_t imageId = kpi_startTemplate(record_);
  const auto twin = krt_new<qfh_TwinCue>();
  twin->first = kpi_templateBy(firstMaker.as<kpi_Module>(), record_);
  if (!twin->first) return;
  twin->second = kpi_templateBy(secondMaker.as<kpi_Module>(), record_);
  kpi_storeTemplate(record_, imageId, twin);
}

void qfh_TwinConverter::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cnv 1 ref = ", firstMaker);
  io("cnv 2 ref = ", secondMaker);
}
