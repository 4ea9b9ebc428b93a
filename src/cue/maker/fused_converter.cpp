/*
 * Collects the templates of the listed converters, in list order, in one cue, and stores it under
 * the image id that kpi_startTemplate gave before the first of them ran.
 */
#include "cue/maker/fused_converter.h"

#include "cue/composite/fused_cue.h"
#include "cue/maker/template_maker.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_FusedConverter, kpi_Module);

void qfr_FusedConverter::inProcess() {
  const int32_t imageId = kpi_startTemplate(record_);
  const auto fused = krt_new<qfr_FusedCue>();
  for (int32_t i = 0; i < converterList.size(); ++i) {
    const kbs_ObjectRef part = kpi_templateBy(converterList.elementAs<kpi_Module>(i), record_);
    if (!part) return;
    fused->cueArr.appendEmpty().object = part.object;
  }
  kpi_storeTemplate(record_, imageId, fused);
}

void qfr_FusedConverter::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("converter list = ", converterList);
}
