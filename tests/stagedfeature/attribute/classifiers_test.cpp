/*
 * Classifiers are read from model text, run on a picture with a pattern planted in its middle, and
 * compared with confidences worked out by hand. The text builders fill in a model, objectFrom or
 * readFrom turns it into an object, and classify gets the picture together with the landmarks that
 * place the patch in it. The bit pattern decides whether the planted quad feature answers with 100
 * or 0, so later steps such as offsets, switches and regression maps can be followed with simple
 * numbers.
 */
#include <gtest/gtest.h>

#include "image/segm_lc_byte_image.h"
#include "kernel/basic/object_list.h"
#include "stagedfeature/attribute/bin_classifier.h"
#include "stagedfeature/attribute/mcl_reg_scl_map.h"
#include "stagedfeature/attribute/multi_classifier.h"
#include "stagedfeature/feature/quad_feature.h"
#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"

namespace {

using namespace planted;

// Flips the sixteen low bits, so that each cell of the pattern changes sides and the feature
// trained on signs scores 0.
constexpr int32_t inverse = signs ^ 0xffff;
kgp_SpatialGraph eyes() { return graphOf({{18, 50}, {82, 50}}); }

// The patch shows the middle of this picture at half its size.
kim_ByteImage faceWith(int32_t bits) {
  // Four cells of 8 pixels span 34 to 66, which is centred on (50, 50), the midpoint between the
  // eyes. At half size that fills the 16 x 16 patch exactly.
  kim_ByteImage picture = flatPicture(100, 100);
  plant(picture, 34, 34, 8, bits);
  return picture;
}

// The switch text has to end with a line break, since the next item follows it directly. Left
// empty, it leaves the item out of the model.
std::string binaryText(const std::string& feature, const std::string& featureSwitch = "") {
  return "qlf_BinClassifier 1.02 tag = \"pattern\" patch size = (16, 16) border = 0\n" +
         featureSwitch + "patch trafo = " + trafoText(-1) + "feature = " + feature +
         "stage base = 0.5 conf operator = NULL\n";
}

// Builds a new classifier on each call, so no state passes from one expectation to the next.
float classify(const std::string& model, const kim_Image& picture) {
  return objectFrom(model).as<qcl_BinClassifier>().classify(picture, eyes());
}

TEST(BinClassifier, AnswersToItsPatternInTheLuminance) {
  EXPECT_EQ(classify(binaryText(greyQuad()), faceWith(signs)), 100);
  EXPECT_EQ(classify(binaryText(greyQuad()), faceWith(inverse)), 0);
  EXPECT_EQ(classify(binaryText(greyQuad()), flatPicture(3, 3)), 0);
  EXPECT_EQ(classify(binaryText(greyQuad()), kim_SegmLCByteImage(faceWith(signs))), 100);
}

TEST(BinClassifier, CannotJudgeAFaceThatSharesNoTwoLandmarksWithItsReference) {
  const auto canClassify = [](const kgp_SpatialGraph& graph) {
    return objectFrom(binaryText(greyQuad())).as<qcl_BinClassifier>().canClassify(graph);
  };
  kgp_SpatialGraph face = eyes();
  EXPECT_TRUE(canClassify(face));
  // Node 0 still matches the reference by its id, but one shared landmark can fix neither scale
  // nor roll.
  face.node(1).id = 45;
  EXPECT_FALSE(canClassify(face));
}

TEST(BinClassifier, AveragesOverTheOffsetsAndWeakensRejections) {
  qlf_BinClassifier classifier;
  readFrom(binaryText(replaced(greyQuad(), stepTables(75), stepTables(95))), classifier);
  // A border of 2 shifts the window by -2 to 2 in both directions, which makes 25 offsets. With
  // the stricter step tables the exact position alone scores 100, hence a mean of 100 / 25 = 4.
  classifier.border = 2;
  EXPECT_EQ(classifier.classify(faceWith(signs), eyes()), 100.0f / 25);

  auto& feature = classifier.feature.as<qlf_CompactQuadFeature>();
  // Three stages without records are added, and the threshold of 1000 rejects in the first of
  // them. The stage base 0.5 then counts three times, 0.5 * 0.5 * 0.5 = 1 / 8.
  feature.stageSizeArr.append(0).append(0).append(0);
  feature.rejThrArr.append(1000).append(0).append(0);
  feature.activateAllStages();
  EXPECT_EQ(classifier.classify(faceWith(signs), eyes()), 100.0f / 8 / 25);
}

TEST(BinClassifier, LetsASwitchChooseTheFeature) {
  // The processor is a whole classifier of its own. It yields 100 for signs and 0 for inverse, on
  // either side of the decision value 50.
  const std::string choice =
      "feature switch = qcl_BinSwitch 1.00 processor = " + binaryText(greyQuad()) +
      "decision = 50\n";
  // A result below 50 takes the first feature and one above it the second, so the inverse feature
  // must come first for both pictures to reach 100.
  const std::string both = "kbs_ObjectList " + greyQuad(inverse) + greyQuad() + "end_of_list\n";
  for (const int32_t bits : {signs, inverse})
    EXPECT_EQ(classify(binaryText(both, choice), faceWith(bits)), 100);
  // The processor's 100 asks for a second feature, which this list lacks.
  const std::string one = "kbs_ObjectList " + greyQuad() + "end_of_list\n";
  EXPECT_FATAL(classify(binaryText(one, choice), faceWith(signs)));
}

TEST(BinClassifier, RefusesAPatchWithoutRoomForItsWindows) {
  const std::string model = binaryText(greyQuad());
  for (const auto& [from, to] : {std::pair{"border = 0", "border = -1"},
                                 {"(16, 16)", "(15, 16)"},
                                 {"height = -1", "height = 15"}})
    EXPECT_FATAL(classify(replaced(model, from, to), faceWith(signs))) << to;
}

TEST(BinClassifiers, ConvertVersion100) {
  const auto oldForm = [](const std::string& name, const std::string& features) {
    return name + " 1.00 tag = \"\" patch size = (16, 16) border = 0 ref graph = " +
           written(graphOf({{0, 0}, {2, 0}, {1, 1}, {1, -1}})) + "ref distance = 32 " + features +
           "stage base = 0 conf factor = 0.02 conf offset = 0.5";
  };
  // The reference graph enlarged 32 times, with its centre (1, 0) moved to (50, 50). The reference
  // distance of 32 matches 64 pixels here, so the patch again shows the picture at half size.
  const kgp_SpatialGraph face = graphOf({{18, 50}, {82, 50}, {50, 82}, {50, 18}});
  const auto logit = [&](const std::string& model, int32_t bits) {
    const double confidence =
        objectFrom(model).as<qcl_BinClassifier>().classify(faceWith(bits), face);
    // Undoes the logistic function, so that the linear term made of factor and offset can be
    // compared directly.
    return std::log(confidence / (1 - confidence));
  };
  // The offset is subtracted here: 0.02 * 100 - 0.5 = 1.5.
  EXPECT_NEAR(logit(oldForm("qlf_BinClassifier", "feature = " + greyQuad()), signs), 1.5, 1e-4);
  const std::string symmetric = oldForm(
      "qlf_BinSymClassifier", "pos feature = " + greyQuad() + "neg feature = " + greyQuad(inverse));
  // The symmetric form takes the difference of both features, 100 or -100, and adds the offset: 2
  // + 0.5 = 2.5 and -2 + 0.5 = -1.5.
  EXPECT_NEAR(logit(symmetric, signs), 2.5, 1e-4);
  EXPECT_NEAR(logit(symmetric, inverse), -1.5, 1e-4);
  EXPECT_FATAL(logit(replaced(symmetric, "active stages = 1", "active stages = 0"), signs));
}

qlf_MclRegSclMap regression(int32_t order, std::initializer_list<float> coefficients) {
  qlf_MclRegSclMap map;
  map.order = order;
  map.vec = makeVec(coefficients);
  map.minOut = -100;
  map.maxOut = 100;
  return map;
}

TEST(MultiClassifier, ScoresEachClassAndDerivesAValue) {
  qlf_MultiClassifier classifier;
  readFrom(
      "qlf_MultiClassifier 1.00 patch size = (16, 16) border = 0 patch trafo = " + trafoText(-1) +
          "stage base = 0 feature arr = kbs_ObjectList " + greyQuad() + greyQuad(inverse) +
          "end_of_list vector map = NULL conf factor = 0.02 conf offset = -1\n"
          "tag list = \"plain\" \"inverse\" end_of_list class val map = NULL conf map = NULL",
      classifier);
  // A feature value of 100 gives 0.02 * 100 - 1 = 1 and a value of 0 gives -1. Scaled to the range
  // from -1 to 1, the logistic function of x is tanh(x / 2).
  const float high = float(std::tanh(0.5));
  kbs_FloatArr scores;
  int32_t winner = -1;
  float value = 7;
  EXPECT_FLOAT_EQ(classifier.classify(faceWith(inverse), eyes(), scores, &winner, &value), high);
  // Without a class value map the caller's value keeps its 7.
  EXPECT_EQ(std::tuple(scores.size(), scores[0], value), std::tuple(2, -high, 7));
  EXPECT_STREQ(classifier.classTag(winner), "inverse");

  // The scores are now high and -high, so the value map yields 10 * high - 20 * high and the
  // confidence map -1 * high.
  classifier.classValMap.setClone(regression(1, {10, 20}));
  classifier.confMap.setClone(regression(1, {-1, 0}));
  EXPECT_FLOAT_EQ(classifier.classify(faceWith(signs), eyes(), scores, nullptr, &value), -high);
  EXPECT_FLOAT_EQ(value, 10 * high - 20 * high);
  // Without a pointer for the value the confidence map isn't applied either, and the winner's
  // score comes back.
  EXPECT_FLOAT_EQ(classifier.classify(faceWith(signs), eyes(), scores, nullptr, nullptr), high);

  // The number of tags must equal the number of features.
  classifier.tagList.append("third");
  EXPECT_FATAL(classifier.classify(faceWith(signs), eyes(), scores, nullptr, nullptr));
}

TEST(MclRegSclMap, SumsAPolynomialForEachComponent) {
  // The coefficients are grouped by component, from the first power up: 3 + 9 for the input 3 and
  // 0 * 2 - 0.5 * 4 for the input 2, together 10.
  qlf_MclRegSclMap map = regression(2, {1, 1, 0, -0.5f});
  EXPECT_EQ(map.map(makeVec({3, 2})), 10);
  // 30 + 900 - 2 = 928 is cut to maxOut.
  EXPECT_EQ(map.map(makeVec({30, 2})), 100);
  map.mapOffs = -9;
  map.useExp = true;
  map.fixOffs = 2;
  // The offset -9 goes in before the exponential and fixOffs is subtracted after it: exp(10 - 9) -
  // 2.
  EXPECT_FLOAT_EQ(map.map(makeVec({3, 2})), std::exp(1.0f) - 2);
  EXPECT_FATAL(map.map(makeVec({3})));
  EXPECT_EQ(qlf_MclRegSclMap().map(makeVec({3, 2})), 0);
}

}  // namespace
