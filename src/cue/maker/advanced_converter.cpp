/*
 * Turns the vector that the creator takes from the main image and graph into a stored template.
 * One local cue passes through every step of inProcess: the creator fills its vector,
 * mapAndCalibrate maps it and sets format, centre and factor, and then the vector is cut, measured
 * and normalised. The length must be taken between the last two steps, since objectCue stores it
 * beside the normalised vector.
 */
#include "cue/maker/advanced_converter.h"

#include "cue/maker/cue_mapper.h"
#include "cue/object_cue.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "graph/spatial_graph.h"
#include "image/byte_image.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"
#include "tensor/vec_utils.h"

KBS_CLASS(qfr_AdvancedConverter, qfr_TemplateMaker);

void qfr_AdvancedConverter::inProcess() {
  kpi_runOptionalModule(lmRef, record_);
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  kvc_FloatCue cue;
  const float confidence = featureVectorCreator.as<qfr_FeatureVectorCreator>().create(
      record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
      record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH), cue.vec);
  mapAndCalibrate(cue);
  // Any negative outDim skips the cut, while qfr_keepLeading alone takes only -1 as "all". An
  // outDim of 0 leaves an empty vector.
  if (outDim >= 0) qfr_keepLeading(cue.vec, outDim);
  const float length = kts_length(cue.vec);
  if (normalizeVec) cue.vec.normalize();

  kpi_storeTemplate(record_, record_.imageId(),
                    createObjectCue ? objectCue(cue.vec, length) : qfr_cueWithBits(cue, cueBits));
  krt_require(!createConfCue);
  if (setConfidence) record_.setConfidence(confidence);
}

// Later steps win: defaults first, then the mapper, then the settings of this object. A mapper
// factor of 6 with a fermiFactor of 5 gives 5. As -1 marks an unset value, a centre of exactly -1
// can come only from the mapper.
void qfr_AdvancedConverter::mapAndCalibrate(kvc_FloatCue& cue) const {
  cue.format = cueFormatId;
  cue.fermiCenter = 0;
  cue.fermiFactor = 4;
  if (cueMapperRef) qfr_applyCueMapper(cueMapperRef.as<kbs_ObjectSet>(), cue);
  if (fermiCenter != -1) cue.fermiCenter = fermiCenter;
  if (fermiFactor != -1) cue.fermiFactor = fermiFactor;
}

// Only the vector and its length go into this form; the format, centre and factor set by
// mapAndCalibrate are not passed on.
krt_TmplPtr<kvc_Cue> qfr_AdvancedConverter::objectCue(const kts_FloatVec& vec, float length) const {
  const auto items = krt_new<kbs_ObjectSet>();
  items->insert(0).object = qfr_vectorWithBits(vec, cueBits);
  items->insert(1).object = krt_new<kbs_FloatObj>(length);
  const auto cue = krt_new<kvc_ObjectCue>();
  cue->ref.object = items;
  return cue;
}

void qfr_AdvancedConverter::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(103);
  io("lm ref =                 ", lmRef);
  io("feature vector creator = ", featureVectorCreator);
  io("cue mapper ref =         ", cueMapperRef);
  io("out dim =                ", outDim);
  io("cue bits =               ", cueBits);
  io("cue format id =          ", cueFormatId);
  io("fermi center =           ", fermiCenter);
  io("fermi factor =           ", fermiFactor);
  if (version >= 101) io("set confidence =         ", setConfidence);
  if (version >= 103) {
    io("normalize vec =          ", normalizeVec);
    io("create object cue =      ", createObjectCue);
  }
  if (version >= 102) io("create conf cue =        ", createConfCue);
}
