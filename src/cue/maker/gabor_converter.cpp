/*
 * Samples Gabor jets at the nodes of a graph fitted to the face and stores them in one of three
 * forms. The steps of inProcess share work_ and depend on their order: normaliseFace sets the
 * image and the frame, projectorFeatures reads both, and the jets are then taken from the same
 * image at the same nodes. magnitudeCue and complexCue read the finished jets and so come last.
 */
#include "cue/maker/gabor_converter.h"

#include <span>

#include "cue/maker/cue_mapper.h"
#include "featurevector/maps/image_projector.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/visible_face.h"

KBS_CLASS(qfr_Converter, qfr_TemplateMaker);

// The coefficients of all jets, one jet after another.
static std::span<const kbs_AbsPhase> coefficients(const kgc_APhHomCueArr& jets) {
  // An empty array has no first row to point to. Otherwise one span covers all rows, so 48 jets of
  // 40 coefficients give 1920 entries. It points into `jets` and holds only while they stay
  // unchanged.
  if (jets.size() == 0) return {};
  return {jets.row(0), size_t(jets.size()) * size_t(jets.cueLength())};
}

int32_t qfr_Converter::templateId() const {
  const auto* mapper = kbs_maybe<kbs_ObjectSet>(cueMapperRef.object.get());
  if (!mapper || !mapper->contains(qfr_MAPPER_FORMAT_BITS)) return cueFormatIdOverlay;
  // The mapper can only add bits to the overlay: 0x100 with format bits 0x003 gives 0x103.
  return cueFormatIdOverlay | mapper->elementAs<kbs_IntObj>(qfr_MAPPER_FORMAT_BITS).value;
}

void qfr_Converter::inProcess() {
  kpi_runOptionalModule(lmRef, record_);
  if (!kpi_hasVisibleFace(record_)) return kpi_leaveFaceOut(record_);
  normaliseFace();
  const kts_FloatVec projected = projectorFeatures();
  work_->jetImage.setImage(work_->face.image, gaborParam);
  work_->jetImage.cues(work_->face.frame.cluster2D(kgp_ALL_NODES), work_->jets);

  const int32_t imageId = record_.imageId();
  // The jet array belongs to the scratch data that the next face overwrites, so the last of the
  // three forms stores a clone of it.
  if (createAbsFloatCue)
    kpi_storeTemplate(record_, imageId, magnitudeCue(projected));
  else if (createCplFloatCue)
    kpi_storeTemplate(record_, imageId, complexCue());
  else
    kpi_storeTemplate(record_, imageId, &kbs_as<kvc_Cue>(*work_->jets.clone()));
}

void qfr_Converter::normaliseFace() {
  krt_require(workWidth >= 1);
  qfr_NormalisedFace& face = work_->face;
  face.frame.copy(refGraph.as<kgp_Graph>());
  qfr_scaleFrame(face.frame, scaleFactor);
  if (centerGraph) qfr_centerFrame(face.frame, workWidth, workWidth);
  face.transferLandmarks(record_.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE),
                         record_.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH), workWidth,
                         workWidth);
  // Works on the aligned image, and has to come before the projectors and the jets read it.
  if (histEqualization) face.equalize();
}

// Each projector's vector has length 1. An object that is neither a projector nor a collection
// gives no features.
kts_FloatVec qfr_Converter::projectorFeatures() const {
  kts_FloatVec features;
  const auto add = [&](const qfs_ImageProjector& projector) {
    kts_FloatVec vec;
    projector.project(work_->face.image, work_->face.frame, vec);
    // Without this, a projector with large output values would outweigh the others in the joined
    // vector.
    vec.normalize();
    features.append(vec);
  };
  const kbs_Object* held = imageProjectorRef.object.get();
  if (const auto* projector = kbs_maybe<qfs_ImageProjector>(held)) {
    add(*projector);
  } else if (const auto* projectors = kbs_maybe<kbs_ObjectCollection>(held)) {
    for (int32_t i = 0; i < projectors->size(); ++i)
      add(projectors->elementAs<qfs_ImageProjector>(projectors->idAt(i)));
  }
  // The limit counts the joined features, not those of each projector: three projectors of 50
  // values with an ipjSubDim of 120 keep two vectors whole and 20 values of the third.
  qfr_keepLeading(features, ipjSubDim);
  return features;
}

krt_TmplPtr<kvc_Cue> qfr_Converter::magnitudeCue(const kts_FloatVec& projected) const {
  const auto cue = krt_new<kvc_FloatCue>();
  kts_FloatVec& vec = cue->vec;
  for (const kbs_AbsPhase& coefficient : coefficients(work_->jets)) vec.append(coefficient.abs);
  vec.append(projected);
  // Magnitudes and projector features share one length, so the larger the magnitudes are, the less
  // the projectors' unit vectors weigh.
  vec.normalize();
  if (!cueMapperRef) {
    // A second pass can change the last bits, and stored templates were made with it.
    vec.normalize();
    return cue;
  }

  const auto& mapper = cueMapperRef.as<kbs_ObjectSet>();
  // A mapper with this item stops the run, instead of being applied with that part left out.
  krt_require(!mapper.contains(qfr_MAPPER_UNSUPPORTED));
  qfr_applyCueMapper(mapper, *cue);
  qfr_keepLeading(vec, subSpaceDim);
  // Mapping and cutting change the length, so it is brought back to 1 before the values are
  // quantised.
  vec.normalize();
  // Set on this path alone. The cue returned above for want of a mapper keeps the format, centre
  // and factor with which it was constructed.
  cue->format = templateId();
  return qfr_cueWithBits(*cue, cueBits);
}

krt_TmplPtr<kvc_Cue> qfr_Converter::complexCue() const {
  const auto cue = krt_new<kvc_FloatCue>();
  // Each coefficient adds two neighbouring values, so a jet of 40 gives 80. The mapper, the
  // projector features and cueBits play no part in this form.
  for (const kbs_AbsPhase& coefficient : coefficients(work_->jets)) {
    const kbs_Complex value(coefficient);
    cue->vec.append(value.re).append(value.im);
  }
  cue->vec.normalize();
  return cue;
}

void qfr_Converter::resolveRefs() {
  refGraph.resolveRefs();
  cueMapperRef.resolveRefs();
}

void qfr_Converter::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(109);
  if (version >= 108) io("lm ref =            ", lmRef);
  io("ref graph =         ", refGraph);
  io("scale factor =      ", scaleFactor);
  io("work width =        ", workWidth);
  io("hist equalization = ", histEqualization);
  io("gabor param =       ", gaborParam);
  if (version >= 101) {
    io("create abs float cue = ", createAbsFloatCue);
    io("create cpl float cue = ", createCplFloatCue);
  }
  if (version >= 102) io("sub space dim = ", subSpaceDim);
  if (version >= 104) io("cue bits = ", cueBits);
  if (version >= 105) io("cue format id overlay = ", cueFormatIdOverlay);
  if (version >= 103) io("cue mapper ref = ", cueMapperRef);
  if (version >= 106) io("center graph = ", centerGraph);
  if (version >= 107) io("image projector ref = ", imageProjectorRef);
  if (version >= 109) io("ipj sub dim = ", ipjSubDim);
}
