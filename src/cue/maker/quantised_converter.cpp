#include "cue/maker/quantised_converter.h"

#include <cmath>
#include <cstring>

#include "cue/maker/template_maker.h"
#include "cue/quantised/quantised_cue.h"
#include "cue/quantised/quantised_relator.h"
#include "cue/quantised/quantizer.h"
#include "featurevector/creator/feature_vector_creator.h"
#include "featurevector/image_utils.h"
#include "featurevector/pretemplate/scl_pre_cue_creator.h"
#include "graph/master_graph.h"
#include "graph/spatial_graph.h"
#include "image/uv_byte_image.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/no_face.h"
#include "pipeline/record_image.h"
#include "pipeline/visible_face.h"

KBS_CLASS(qqc_Converter, kpi_Module);

namespace {

constexpr const char* setPretemplateMode = "set pretemplate mode";
constexpr int32_t stampSamples = 32000;

constexpr kbs_EnumName modeRows[] = {{qqc_PRE_CUE_OFF, "off"},
                                     {qqc_PRE_CUE_OUT, "out"},
                                     {qqc_PRE_CUE_IN, "in"},
                                     {qqc_PRE_CUE_RESTORE, "restore"}};
constexpr kbs_EnumNames modeNames(modeRows);
constexpr int32_t longestModeName = 7;  // what follows in a command's argument is ignored

krt_TmplPtr<qpt_SclPreCueCreator> standardPreCueCreator() {
  const auto creator = krt_new<qpt_SclPreCueCreator>();
  creator->refGraph.setClone(qqc_masterGraph());
  creator->refDistance = 60;
  creator->refCenter = {0, -24, 12};
  creator->refWidth = 200;
  creator->refHeight = 240;
  creator->sclThr = 1.2f;
  return creator;
}

}  // namespace

kgp_SpatialGraph qqc_masterGraph() {
  ksm_MemInStream in(kgp_masterGraphText, std::strlen(kgp_masterGraphText), ksm_TEXT);
  kgp_SpatialGraph graph;
  graph.read(in);
  return graph;
}

bool qqc_Converter::canExecute(const krt_String& command) const {
  return command == qfr_TemplateMaker::getTemplateId || command == setPretemplateMode;
}

std::intptr_t qqc_Converter::execute(const krt_String& command, const void* argument) {
  if (!canExecute(command)) return kpi_Module::execute(command, argument);
  if (command == qfr_TemplateMaker::getTemplateId)
    return reinterpret_cast<std::intptr_t>(&cueFormatId);
  setPreCueMode(static_cast<const char*>(argument));
  return 0;
}

void qqc_Converter::setPreCueMode(const char* word) {
  krt_require(word);
  const krt_String name = krt_String(word, longestModeName).lowerCase();
  preCueMode = qqc_PreCueMode(modeNames.value(name.c_str()));
  if (preCueMode == qqc_PRE_CUE_OUT && !preCueCreator)
    preCueCreator.object = standardPreCueCreator();
}

void qqc_Converter::inProcess() {
  const bool fromPreCue = startsFromPreCue();
  if (!fromPreCue) kpi_runOptionalModule(lmRef, record_);
  const kpi_CommonDCR face = fromPreCue ? faceFromPreCue() : record_;
  if (preCueMode == qqc_PRE_CUE_RESTORE) return restore(face);
  if (!kpi_hasVisibleFace(face)) {
    record_.items().remove(kpi_PRE_CUE);
    return kpi_leaveFaceOut(record_);
  }
  if (preCueMode == qqc_PRE_CUE_OUT)
    makePreCue(face);
  else
    makeTemplate(face);
}

// An approved picture without landmarks is fatal, and so are landmarks without a picture.
bool qqc_Converter::startsFromPreCue() const {
  if (preCueMode == qqc_PRE_CUE_IN || preCueMode == qqc_PRE_CUE_RESTORE) return true;
  const bool hasPicture = record_.findObject(kpi_MAIN_BYTE_IMAGE);
  const bool hasLandmarks = record_.findObject(kpi_MAIN_SPATIAL_GRAPH);
  krt_require(hasPicture == hasLandmarks || kpi_hasNoFace(record_));
  return !hasPicture;
}

kpi_CommonDCR qqc_Converter::faceFromPreCue() const {
  const auto& preCue = record_.item<kvc_PreCue>(kpi_PRE_CUE);
  kpi_CommonDCR face;
  preCue.image(face.make<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE));
  if (preCue.hasColor()) preCue.uvImage(face.make<kim_UVByteImage>(kpi_MAIN_UV_IMAGE));
  preCue.graph(face.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH));
  // Landmarks that another maker has stored are refined. The new record isn't approved, so a
  // landmarker that processes approved records only leaves them as they are.
  if (preCue.id() != cueFormatId) kpi_runOptionalModule(lmRef, face);
  return face;
}

void qqc_Converter::restore(const kpi_CommonDCR& face) {
  const auto takeOver = [&](int32_t id) {
    const kbs_Object& item = *face.object(id);
    record_.getOrCreate(id, item.classId())->copy(item);
  };
  takeOver(kpi_MAIN_BYTE_IMAGE);
  if (face.findObject(kpi_MAIN_UV_IMAGE))
    takeOver(kpi_MAIN_UV_IMAGE);
  else
    record_.items().remove(kpi_MAIN_UV_IMAGE);
  takeOver(kpi_MAIN_SPATIAL_GRAPH);
  record_.items().remove(kpi_MAIN_VISUAL_CUE);
  record_.items().remove(kpi_PRE_CUE);
}

void qqc_Converter::makePreCue(const kpi_CommonDCR& face) {
  record_.items().remove(kpi_MAIN_VISUAL_CUE);
  const auto& creator = preCueCreator.as<kvc_PreCueCreator>();
  const krt_TmplPtr<kim_Image> picture = kpi_recordImage(face.items(), true);
  const auto& landmarks = face.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  auto& preCue = kbs_as<kvc_PreCue>(*record_.getOrCreate(kpi_PRE_CUE, creator.preCueClass()));
  creator.fill(*picture, landmarks, cueFormatId, preCue);
}

void qqc_Converter::makeTemplate(const kpi_CommonDCR& face) {
  const auto& picture = face.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE);
  kts_FloatVec features;
  const float confidence = featureVectorCreatorRef.as<qfr_FeatureVectorCreator>().create(
      picture, face.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH), features);

  qqc_Cue cue;
  qtzRef.as<qqc_Quantizer>().quantize(features, cue);
  cue.format = cueFormatId;
  cue.imageStamp = uint32_t(qfr_imageStamp(picture, stampSamples));
  cue.invNorm = inverseNorm(cue);

  record_.items().remove(kpi_PRE_CUE);
  record_.make<qqc_Cue>(kpi_MAIN_VISUAL_CUE) = cue;
  if (setConfidence) record_.make<kbs_FloatObj>(kpi_CONFIDENCE).value = confidence;
}

float qqc_Converter::inverseNorm(const qqc_Cue& cue) const {
  if (!normRelatorRef) return 1;
  const double squaredNorm = normRelatorRef.as<qqc_Relator>().rawRelate(cue, cue);
  return squaredNorm > 1e-20 ? float(1 / std::sqrt(squaredNorm)) : 1;
}

void qqc_Converter::fields(kbs_FieldIo& io) {
  const int32_t version = io.bareVersion(102);
  io("lm ref =                     ", lmRef);
  io("feature vector creator ref = ", featureVectorCreatorRef);
  io("qtz ref =                    ", qtzRef);
  io("cue format id =              ", cueFormatId);
  io("norm relator ref =           ", normRelatorRef);
  if (version >= 102) io("set confidence =             ", setConfidence);
  if (version >= 101) {
    io("pre cue mode =               ", preCueMode);
    io("pre cue creator =            ", preCueCreator);
  }
}
