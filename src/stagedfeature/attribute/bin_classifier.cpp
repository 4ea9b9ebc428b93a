#include "stagedfeature/attribute/bin_classifier.h"

#include "classifier/switches.h"
#include "kernel/runtime/object_class.h"
#include "stagedfeature/landmark/patch_image_trafo.h"
#include "tensor/scalar_operators.h"

KBS_CLASS(qlf_BinClassifier, qcl_BinClassifier);
KBS_CLASS(qlf_BinSymClassifier, qcl_BinClassifier);

float qlf_BinAttribute::confidenceOf(float score) const {
  return confOperator ? confOperator.as<kts_ScalarOperator>().map(score) : score;
}

void qlf_BinAttribute::readOldTrafo(kbs_FieldIo& io) {
  qlf_PatchImageTrafo trafo;
  io("ref graph =", trafo.refGraph);
  io("ref distance =", trafo.refDistance.value);
  patchTrafo = kbs_ObjectRef(trafo);
}

void qlf_BinAttribute::readOldOperator(kbs_FieldIo& io, float offsetShift) {
  float factor = 0;
  float offset = 0;
  io("conf factor =", factor);
  io("conf offset =", offset);
  confOperator = kbs_ObjectRef(qop_LogitSclOp(factor, offset + offsetShift, 0, 1));
}

const qlf_Feature& qlf_BinClassifier::featureFor(const kim_Image& image,
                                                 const kgp_SpatialGraph& graph) const {
  if (!featureSwitch) return feature.as<qlf_Feature>();
  return qlf_featureAt(feature, featureSwitch.as<qcl_Switch>().decide(image, graph));
}

float qlf_BinClassifier::classify(const kim_Image& image, const kgp_SpatialGraph& graph) const {
  cutPatch(image, graph);
  return confidenceOf(meanConfidence(featureFor(image, graph)));
}

void qlf_BinClassifier::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("tag =            ", tag);
  io("patch size =     ", patchSize);
  io("border =         ", border);
  if (io.isText() || version >= 102) io.optional("feature switch = ", featureSwitch);
  if (version > 100) io("patch trafo =    ", patchTrafo);
  if (version == 100) readOldTrafo(io);
  io("feature =        ", feature);
  io("stage base =     ", stageBase);
  if (version > 100) io("conf operator =  ", confOperator);
  if (version == 100) readOldOperator(io, -1);
}

float qlf_BinSymClassifier::classify(const kim_Image& image, const kgp_SpatialGraph& graph) const {
  cutPatch(image, graph);
  return confidenceOf(meanConfidence(posFeature.as<qlf_Feature>(), &negFeature.as<qlf_Feature>()));
}

void qlf_BinSymClassifier::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(101);
  io("tag = ", tag);
  io("patch size =    ", patchSize);
  io("border =        ", border);
  if (version > 100) io("patch trafo =   ", patchTrafo);
  if (version == 100) readOldTrafo(io);
  io("pos feature =   ", posFeature);
  io("neg feature =   ", negFeature);
  io("stage base =    ", stageBase);
  if (version > 100) io("conf operator = ", confOperator);
  if (version == 100) readOldOperator(io, 0);
}
