#include "cue/maker/template_maker.h"

#include "cue/id_cue.h"
#include "featurevector/creator/face_normalisation.h"
#include "kernel/basic/value_objs.h"
#include "pipeline/no_face.h"

void kpi_storeTemplate(kpi_CommonDCR& record, int32_t imageId, const krt_TmplPtr<kvc_Cue>& cue) {
  auto& item = record.make<kvc_IdCue>(kpi_MAIN_VISUAL_CUE);
  item.id = imageId;
  item.cue.object = cue;
}

const kvc_Cue& kpi_storedTemplate(const kpi_CommonDCR& record) {
  const auto& cue = record.item<kvc_Cue>(kpi_MAIN_VISUAL_CUE);
  const auto* withId = kbs_maybe<kvc_IdCue>(&cue);
  return withId ? withId->cue.as<kvc_Cue>() : cue;
}

int32_t kpi_startTemplate(kpi_CommonDCR& record) {
  record.items().remove(kpi_MAIN_VISUAL_CUE);
  const bool hasId = record.findObject(kpi_IMAGE_ID) || record.findObject(kpi_MAIN_IMAGE_INFO);
  return hasId || record.approved() ? record.imageId() : 0;
}

kbs_ObjectRef kpi_templateBy(kpi_Module& maker, kpi_CommonDCR& record) {
  kpi_runModule(maker, record);
  if (!record.findObject(kpi_MAIN_VISUAL_CUE)) return {};
  return kbs_ObjectRef(kpi_storedTemplate(record));
}

bool qfh_FaceGate::admit(kpi_CommonDCR& record) const {
  const auto eyeDistance = [&] {
    return qfr_eyeDistance(record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH));
  };
  const bool refused = kpi_hasNoFace(record) ||
                       (minConfidence != -1 && record.confidence() < minConfidence) ||
                       (minEyeDistance != -1 && eyeDistance() < minEyeDistance);
  if (refused) record.items().remove(kpi_MAIN_VISUAL_CUE);
  return !refused;
}

std::intptr_t qfr_TemplateMaker::execute(const krt_String& command, const void* argument) {
  if (!canExecute(command)) return kpi_Module::execute(command, argument);
  *commandResult_ = templateId();
  return reinterpret_cast<std::intptr_t>(&*commandResult_);
}

krt_TmplPtr<kbs_Object> qfr_TemplateMaker::executeWithObjects(const krt_String& command,
                                                              kbs_ObjectList& arguments) {
  if (!canExecute(command)) return kpi_Module::executeWithObjects(command, arguments);
  return krt_new<kbs_IntObj>(templateId());
}
