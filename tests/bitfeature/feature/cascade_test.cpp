#include "bitfeature/feature/cascade.h"

#include <gtest/gtest.h>

#include "bitfeature/bit_models.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

// Answers 1 on a window without bits.
const std::string one = patternFeatureText("qbf_L00Tld1x1Ftr", 4, {1, 0, 0, 0}, 1);

std::string sequenceText(const std::vector<std::string>& stages,
                         const std::vector<float>& thresholds, const std::vector<float>& weights) {
  return "qbf_Sequence 1.01 feature arr = " + collectionText(stages) +
         "thr arr = " + arrayText(thresholds) + " wgt arr = " + arrayText(weights) +
         " info list = end_of_list\n";
}

TEST(BitCascade, ScoresHalfTheMeanMarginOrHowEarlyItRejects) {
  const struct {
    std::string text;
    float activity;
    int32_t stageLimit = 99;
  } cases[] = {
      {cascadeText({}, {}), 1},
      {cascadeText({one}, {1}), 0},
      {cascadeText({one}, {2}), -1},
      {cascadeText({one, one}, {1.5f, -100}), -0.625f},
      {cascadeText({one, one}, {0.5f, 100}), 0.25f, 1},
      {cascadeText({one}, {100}), 1, -3},
      {sequenceText({one, one}, {0.5f, 0.75f}, {2, 1}), 0.3125f},
      {sequenceText({one, one}, {0.5f, 0.75f}, {}), 0.1875f},
      {sequenceText({one, one}, {0.5f, 0.75f}, {-2, 1}), -0.1875f},
      {"qbf_Sequence 1.00 feature arr = " + collectionText({one}) +
           "thr arr = kbs_FloatArr size = 1 ( 0.5 ) info list = end_of_list",
       0.25f},
  };
  const std::vector<uint32_t> empty(4 + qbf_MAX_LANES);
  for (const auto& test : cases) {
    const kbs_ObjectRef object = objectFrom(test.text);
    const qbf_StagedFeature* staged = qbf_StagedFeature::of(object.as<qbf_Feature>());
    float inRow = 0;
    staged->activities({empty.data(), 1}, test.stageLimit, &inRow);
    EXPECT_EQ(staged->activity(empty.data(), test.stageLimit), test.activity) << test.text;
    EXPECT_EQ(inRow, test.activity) << test.text;
  }
}

TEST(BitCascade, NestedStagesOfSeveralWidthsScoreARowAsEachWindowAlone) {
  std::mt19937 random(3);
  const auto distance = [&](int32_t width) {  // about 16
    return patternFeatureText("qbf_L00Tld1x1Ftr", width, randomWords(random, width), 1.0f / width);
  };
  const std::string inner = cascadeText({distance(8), distance(40)}, {15.5f, 15.8f});
  const kbs_ObjectRef object = objectFrom(
      sequenceText({distance(12), inner, distance(4)}, {15.7f, -0.5f, 16}, {0.3f, 1.1f, 0.7f}));
  const auto& feature = object.as<qbf_Feature>();
  EXPECT_EQ(feature.patchWidth(), 12);

  const std::vector<uint32_t> row = randomWords(random, 301 + 40 + qbf_MAX_LANES);
  std::vector<float> expected, scores(301);
  for (int32_t x = 0; x < 301; ++x) expected.push_back(feature.activity(row.data() + x));
  atEveryVectorLevel([&] {
    feature.activities({row.data(), 301}, scores.data());
    EXPECT_EQ(scores, expected);
  });
}

TEST(BitCascade, StreamForms) {
  const std::string stages =
      "feature arr = kbs_ObjectArr size = 0\n\nthr arr =     kbs_FloatArr size = 1 ( 2 )\n";
  qbf_Cascade cascade;
  expectForm("qbf_Cascade 1.00\n" + stages + "info = \"a b\"\n", cascade);
  qbf_Sequence sequence;
  expectForm("qbf_Sequence 1.01\n" + stages +
                 "wgt arr =     kbs_FloatArr size = 1 ( 3 )\ninfo list = \n\"a\"\nend_of_list\n\n",
             sequence);
}

TEST(BitCascade, IncompleteStagesAreFatal) {
  EXPECT_FATAL(objectFrom(cascadeText({one, one}, {0})));
  EXPECT_FATAL(objectFrom(sequenceText({one, one}, {0, 0}, {1})));
  EXPECT_FATAL(objectFrom(cascadeText({"NULL "}, {0})));
  EXPECT_FATAL(objectFrom(cascadeText({bitParamText(1, 0)}, {0})));
}

}  // namespace
