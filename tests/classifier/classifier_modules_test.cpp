#include "classifier/classifier_modules.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <optional>

#include "classifier/classifier.h"
#include "classifier/switches.h"
#include "cue/pre_cue.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_assoc.h"
#include "kernel/basic/value_objs.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

struct FixedBinary : qcl_BinClassifier {
  float confidence = 0.5f;

  const char* classTag() const override { return "glasses"; }
  bool canClassify(const kgp_SpatialGraph& graph) const override { return graph.nodeCount() == 0; }
  float classify(const kim_Image&, const kgp_SpatialGraph&) const override { return confidence; }
};

struct ThreeAges : qcl_MultiClassifier {
  std::optional<float> age = 31;
  bool landmarksSuffice = true;

  bool canClassify(const kgp_SpatialGraph&) const override { return landmarksSuffice; }
  int32_t numberOfClasses() const override { return 3; }
  const char* classTag(int32_t index) const override {
    return std::array{"child", "adult", "senior"}[size_t(index)];
  }
  float classify(const kim_Image&, const kgp_SpatialGraph&, kbs_FloatArr& scores,
                 int32_t* classIndex, float* classValue) const override {
    scores.append(0.25f).append(0.75f).append(-0.5f);
    *classIndex = 1;
    if (age) *classValue = *age;
    return 0.75f;
  }
};

struct NodeCountSwitch : qcl_Switch {
  using qcl_Switch::decide;
  int32_t decide(const kgp_SpatialGraph& graph) const override { return graph.nodeCount(); }
};

struct SmallPreCue : kvc_PreCue {
  int32_t binarySize() const override { return 0; }
  int32_t id() const override { return 1; }
  int32_t width() const override { return 2; }
  int32_t height() const override { return 2; }
  bool hasGraph() const override { return true; }
  bool hasImage() const override { return true; }
  bool hasColor() const override { return true; }
  void graph(kgp_SpatialGraph& out) const override { out.resetNodes(5); }
  using kvc_PreCue::image;
  void image(kim_ByteImage& out) const override { out.setSize(2, 2); }
  void uvImage(kim_UVByteImage& out) const override { out.setSize(2, 2); }
};

template <class T>
T& hold(kbs_ObjectRef& reference) {
  reference.object = krt_new<T>();
  return static_cast<T&>(*reference.object);
}

kpi_CommonDCR recordWithFace() {
  kpi_CommonDCR record;
  record.setImageCopy(kim_ByteImage(8, 8));
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
  return record;
}

std::string textAnswer(kpi_Module& module, const int32_t* index) {
  return reinterpret_cast<const char*>(module.execute("get class tag", index));
}

int32_t numberAnswer(kpi_Module& module, const char* command, int32_t index = 0) {
  return *reinterpret_cast<const int32_t*>(module.execute(command, &index));
}

TEST(ClassifierModules, TakeTheRecordsFaceBeforeThatOfItsPreCue) {
  kpi_CommonDCR record = recordWithFace();
  hold<SmallPreCue>(record.itemRef(kpi_PRE_CUE));
  EXPECT_EQ(qcl_getImageAndGraph(record, true).image.get(), record.object(kpi_MAIN_BYTE_IMAGE));
  record.make<kim_UVByteImage>(kpi_MAIN_UV_IMAGE).setSize(8, 8);
  EXPECT_EQ(qcl_getImageAndGraph(record, false).image->type(), kim_BYTE_IMAGE);
  EXPECT_EQ(qcl_getImageAndGraph(record, true).image->type(), kim_SEGM_LC_BYTE_IMAGE);

  record.items().remove(kpi_MAIN_SPATIAL_GRAPH);
  for (const bool colour : {false, true}) {
    const qcl_Face face = qcl_getImageAndGraph(record, colour);
    EXPECT_EQ(face.image->type(), colour ? kim_SEGM_LC_BYTE_IMAGE : kim_BYTE_IMAGE);
    EXPECT_EQ(face.image->width(), 2);
    EXPECT_EQ(face.graph->nodeCount(), 5);
  }
  record.items().remove(kpi_PRE_CUE);
  EXPECT_FATAL(qcl_getImageAndGraph(record, false));
}

TEST(BinClassifierModule, WritesTheConfidenceAndNamesItsAttribute) {
  qcl_BinClassifierModule module;
  EXPECT_EQ(textAnswer(module, nullptr), "");
  EXPECT_FATAL(module.in(recordWithFace()));

  hold<FixedBinary>(module.classifier).confidence = -0.25f;
  kpi_CommonDCR result = module.in(recordWithFace()).out();
  EXPECT_EQ(result.confidence(), -0.25f);
  EXPECT_TRUE(result.approved());
  result.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).appendNode();
  EXPECT_FALSE(module.in(result).out().approved());
  EXPECT_EQ(textAnswer(module, nullptr), "glasses");
  const int32_t second = 1;
  EXPECT_FATAL(textAnswer(module, &second));
  EXPECT_FATAL(module.execute("get class type", nullptr));
}

TEST(MultiClassifierModule, WritesScoresUnderTheirClassTypes) {
  qcl_MultiClassifierModule module;
  ThreeAges& classifier = hold<ThreeAges>(module.classifier);
  hold<kbs_IntAssoc>(module.classTypeAssoc).add("adult", 7);
  const kpi_CommonDCR result = module.in(recordWithFace()).out();
  EXPECT_EQ(result.confidence(), 0.75f);
  EXPECT_EQ(result.item<kbs_IntObj>(kpi_CLASS_TYPE).value, 7);
  EXPECT_EQ(result.classConfidence(32768), 0.25f);
  EXPECT_EQ(result.classConfidence(7), 0.75f);
  EXPECT_EQ(result.classConfidence(32770), -0.5f);
  classifier.landmarksSuffice = false;
  EXPECT_FALSE(module.in(recordWithFace()).out().approved());
}

TEST(MultiClassifierModule, LeavesNoClassValueOfAnEarlierFace) {
  qcl_MultiClassifierModule module;
  ThreeAges& classifier = hold<ThreeAges>(module.classifier);
  module.classValueDcrId = kpi_AGE;
  const kpi_CommonDCR record = recordWithFace();
  module.in(record);
  for (const int32_t id : {kpi_CLASS_VALUE, kpi_AGE})
    EXPECT_EQ(record.item<kbs_FloatObj>(id).value, 31);
  classifier.age.reset();
  module.in(record);
  for (const int32_t id : {kpi_CLASS_VALUE, kpi_AGE}) EXPECT_FALSE(record.findObject(id));
}

TEST(MultiClassifierModule, AnswersCommands) {
  qcl_MultiClassifierModule module;
  int32_t index = 2;
  EXPECT_EQ(module.execute("get number of classes", nullptr), 0);
  EXPECT_EQ(module.execute("get class type", &index), 0);
  EXPECT_EQ(textAnswer(module, &index), "");

  hold<ThreeAges>(module.classifier);
  EXPECT_EQ(numberAnswer(module, "get number of classes"), 3);
  EXPECT_EQ(numberAnswer(module, "get class type", 2), 32770);
  EXPECT_EQ(textAnswer(module, &index), "senior");
  index = 3;
  EXPECT_FATAL(textAnswer(module, &index));
  EXPECT_FATAL(textAnswer(module, nullptr));
}

TEST(MultiClassifierModule, ReadsTheItemOfTheClassValueByName) {
  qcl_MultiClassifierModule module;
  std::string text = written(module);
  text.erase(text.find("class value dcr id = -1"));
  readFrom(text + "class value dcr id = \"kpi_USER1\"", module);
  EXPECT_TRUE(written(module).ends_with("class value dcr id = 45065\n"));
  readFrom(text, module);
  EXPECT_EQ(module.classValueDcrId, kpi_USER1);
  EXPECT_FATAL(readFrom(text + "class value dcr id = \"kpi_USER9\"", module));
}

TEST(BinSwitch, ComparesAConfidenceWithItsThreshold) {
  qcl_BinSwitch binary;
  binary.decision = 0.5f;
  FixedBinary& classifier = hold<FixedBinary>(binary.processor);
  for (const auto& [confidence, decision] : {std::pair{0.5f, 1}, {0.4999f, 0}, {NAN, 0}}) {
    classifier.confidence = confidence;
    EXPECT_EQ(binary.decide(kim_ByteImage(), kgp_SpatialGraph()), decision) << confidence;
  }
  EXPECT_FATAL(binary.decide(kgp_SpatialGraph()));
}

TEST(BinSwitch, ComparesADecisionWithItsRoundedValue) {
  qcl_BinSwitch binary;
  binary.decision = 2.5f;
  hold<NodeCountSwitch>(binary.processor);
  kgp_SpatialGraph graph;
  for (const int32_t nodes : {2, 3}) {
    graph.resetNodes(nodes);
    EXPECT_EQ(binary.decide(graph), nodes == 2);
    EXPECT_EQ(binary.decide(kim_ByteImage(), graph), nodes == 2);
  }
}

}  // namespace
