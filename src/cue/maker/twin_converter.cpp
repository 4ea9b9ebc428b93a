#include "cue/maker/twin_converter.h"

#include "cue/composite/twin_cue.h"
#include "cue/maker/template_maker.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfh_TwinConverter, kpi_Module);

void qfh_TwinConverter::inProcess() {
  const int32_t imageId = record_.imageId();
  const auto twin = krt_new<qfh_TwinCue>();
  twin->first = templateOf(firstMaker);
  if (!twin->first) return;
  twin->second = templateOf(secondMaker);
  kpi_storeTemplate(record_, imageId, twin);
}

// A clone of the template that the record holds after the maker has run, if any.
kbs_ObjectRef qfh_TwinConverter::templateOf(const kbs_ObjectRef& maker) {
  kpi_runModule(maker.as<kpi_Module>(), record_);
  if (!record_.findObject(kpi_MAIN_VISUAL_CUE)) return {};
  return kbs_ObjectRef(kpi_storedTemplate(record_));
}

void qfh_TwinConverter::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("cnv 1 ref = ", firstMaker);
  io("cnv 2 ref = ", secondMaker);
}
