#include "cue/maker/patch_converter.h"

#include "cue/float_cue.h"
#include "cue/maker/template_maker.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "featurevector/creator/patch_spectrum.h"
#include "featurevector/maps/image_projector.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfh_AdvancedConverter, kpi_Module);

void qfh_AdvancedConverter::inProcess() {
  kpi_runOptionalModule(lmRef, record_);
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  kts_FloatVec& joined = work_->joined;
  joined.setSize(0);
  for (const kts_Float2DVec& center : frame.normalise(record_, work_->face))
    joined.append(patchVector(center));
  qfr_applyVectorMap(globalVecMap, joined);
  joined.normalize();

  const auto cue = krt_new<kvc_FloatCue>();
  cue->vec = joined;
  cue->fermiCenter = 0;
  cue->fermiFactor = 4;
  kpi_storeTemplate(record_, record_.imageId(), cue);
}

const kts_FloatVec& qfh_AdvancedConverter::patchVector(const kts_Float2DVec& center) {
  kts_FloatVec& vec = work_->patchVector;
  work_->patch.assignSection(work_->face.image, qfr_patchAround(center, frame.patchWidth));
  qfs_pixelVector(vec, work_->patch);
  qfr_applyVectorMap(localVecMap, vec);
  kts_subtractMean(vec);
  vec.normalize();
  return vec;
}

void qfh_AdvancedConverter::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("lm ref =       ", lmRef);
  io("ref graph =    ", frame.refGraph);
  io("eye distance = ", frame.eyeDistance);
  io("patch width =  ", frame.patchWidth);
  io("patch bit =    ", frame.patchBit);
  io("warp image =   ", frame.warpImage);
  io("local vec map =  ", localVecMap);
  io("global vec map = ", globalVecMap);
}
