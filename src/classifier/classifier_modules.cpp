#include "classifier/classifier_modules.h"

#include <limits>

#include "classifier/classifier.h"
#include "cue/pre_cue.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_assoc.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/object_class.h"
#include "pipeline/command_argument.h"
#include "pipeline/no_face.h"
#include "pipeline/record_image.h"

KBS_CLASS(qcl_BinClassifierModule, kpi_Module);
KBS_CLASS(qcl_MultiClassifierModule, kpi_Module);

namespace {

constexpr const char* getClassTag = "get class tag";
constexpr const char* getClassType = "get class type";
constexpr const char* getNumberOfClasses = "get number of classes";

constexpr int32_t firstUnnamedClassType = 0x8000;
constexpr float noClassValue = std::numeric_limits<float>::lowest();

std::intptr_t textAnswer(const char* text) { return reinterpret_cast<std::intptr_t>(text); }

template <class Image>
krt_TmplPtr<kim_Image> imageOf(const kvc_PreCue& preCue) {
  const krt_TmplPtr<Image> image = krt_new<Image>();
  preCue.image(*image);
  return image;
}

// Text may name the item in double quotes.
void itemIdValue(kbs_FieldIo& io, int32_t& id) {
  if (!(io.reading() && io.isText() && io.in().peekKeyword("\""))) return io.value(id);
  kbs_String name;
  io.value(name);
  id = kpi_objectIdFromName(name.c_str());
}

// A pre-template brings a face of its own.
bool hasNothingToJudge(const kpi_CommonDCR& record) {
  return kpi_hasNoFace(record) && !record.findObject(kpi_PRE_CUE);
}

}  // namespace

qcl_Face qcl_getImageAndGraph(const kpi_CommonDCR& record, bool passColorImage) {
  if (record.findObject(kpi_MAIN_BYTE_IMAGE) && record.findObject(kpi_MAIN_SPATIAL_GRAPH))
    return {kpi_recordImage(record.items(), passColorImage),
            &record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH)};

  const auto& preCue = record.item<kvc_PreCue>(kpi_PRE_CUE);
  const qcl_Face face = {passColorImage && preCue.hasColor() ? imageOf<kim_SegmLCByteImage>(preCue)
                                                             : imageOf<kim_ByteImage>(preCue),
                         krt_new<kgp_SpatialGraph>()};
  preCue.graph(*face.graph);
  return face;
}

void qcl_BinClassifierModule::inProcess() {
  if (hasNothingToJudge(record_)) return;
  const auto& judge = classifier.as<qcl_BinClassifier>();
  const qcl_Face face = qcl_getImageAndGraph(record_, passColorImage);
  if (!judge.canClassify(*face.graph)) return record_.setApproved(false);
  record_.setConfidence(judge.classify(*face.image, *face.graph));
}

bool qcl_BinClassifierModule::canExecute(const krt_String& command) const {
  return command == getClassTag;
}

std::intptr_t qcl_BinClassifierModule::execute(const krt_String& command, const void* argument) {
  if (!canExecute(command)) return kpi_Module::execute(command, argument);
  krt_require(!argument || kpi_commandArgument<int32_t>(argument) == 0);
  return textAnswer(classifier ? classifier.as<qcl_BinClassifier>().classTag() : "");
}

void qcl_BinClassifierModule::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("classifier =       ", classifier);
  io.optional("pass color image = ", passColorImage);
}

void qcl_MultiClassifierModule::inProcess() {
  if (hasNothingToJudge(record_)) return;
  const auto& judge = classifier.as<qcl_MultiClassifier>();
  const qcl_Face face = qcl_getImageAndGraph(record_, passColorImage);
  if (!judge.canClassify(*face.graph)) return record_.setApproved(false);
  kbs_FloatArr scores;
  int32_t winner = -1;
  float classValue = noClassValue;
  const float confidence = judge.classify(*face.image, *face.graph, scores, &winner, &classValue);

  record_.items().remove(kpi_CLASS_TYPE);
  storeClassValue(classValue);
  if (winner != -1) record_.make<kbs_IntObj>(kpi_CLASS_TYPE).value = classType(winner);
  auto& classInfo = record_.make<kbs_ObjectSet>(kpi_CLASS_INFO);
  for (int32_t i = 0; i < scores.size(); ++i) classInfo.set(classType(i), kbs_FloatObj(scores[i]));
  record_.setConfidence(confidence);
}

// The value of an earlier face is removed even when this face has none.
void qcl_MultiClassifierModule::storeClassValue(float value) {
  for (const int32_t id : {int32_t(kpi_CLASS_VALUE), classValueDcrId}) {
    if (id < 0) continue;
    record_.items().remove(id);
    if (value != noClassValue) record_.make<kbs_FloatObj>(id).value = value;
  }
}

const char* qcl_MultiClassifierModule::classTag(int32_t index) const {
  const auto& judge = classifier.as<qcl_MultiClassifier>();
  krt_require(index >= 0 && index < judge.numberOfClasses());
  return judge.classTag(index);
}

int32_t qcl_MultiClassifierModule::classType(int32_t index) const {
  const auto* types = classTypeAssoc.asOptional<kbs_IntAssoc>();
  int32_t type = 0;
  if (types && types->find(classTag(index), type)) return type;
  return int32_t(int64_t(firstUnnamedClassType) + index);
}

bool qcl_MultiClassifierModule::canExecute(const krt_String& command) const {
  return command == getNumberOfClasses || command == getClassTag || command == getClassType;
}

std::intptr_t qcl_MultiClassifierModule::execute(const krt_String& command, const void* argument) {
  if (!canExecute(command)) return kpi_Module::execute(command, argument);
  const auto* judge = classifier.asOptional<qcl_MultiClassifier>();
  if (command == getClassTag)
    return textAnswer(judge ? classTag(kpi_commandArgument<int32_t>(argument)) : "");
  if (!judge) return 0;
  return answer(command == getClassType ? classType(kpi_commandArgument<int32_t>(argument))
                                        : judge->numberOfClasses());
}

std::intptr_t qcl_MultiClassifierModule::answer(int32_t number) {
  *answer_ = number;
  return reinterpret_cast<std::intptr_t>(&*answer_);
}

void qcl_MultiClassifierModule::fields(kbs_FieldIo& io) {
  io.bareVersion(100);
  io("classifier =       ", classifier);
  io("class type assoc = ", classTypeAssoc);
  io("pass color image = ", passColorImage);
  if (const char* label = "class value dcr id = "; io.follows(label)) {
    io.label(label);
    itemIdValue(io, classValueDcrId);
    io.lineEnd();
  }
}
