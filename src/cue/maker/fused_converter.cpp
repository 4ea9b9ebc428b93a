#include "cue/maker/fused_converter.h"

#include "cue/composite/fused_cue.h"
#include "cue/maker/template_maker.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "pipeline/visible_face.h"

KBS_CLASS(qfr_FusedConverter, kpi_Module);

void qfr_FusedConverter::inProcess() {
  if (kpi_hasNoFace(record_)) return kpi_leaveFaceOut(record_);
  const int32_t imageId = record_.imageId();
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
