#include <gtest/gtest.h>

#include <cmath>

#include "cue/bits/classifier_cascade.h"
#include "cue/compact/compact_relator.h"
#include "cue/composite/fused_cue.h"
#include "cue/composite/fused_relator.h"
#include "cue/composite/group_cue.h"
#include "cue/composite/group_relator.h"
#include "cue/composite/siv_cue.h"
#include "cue/composite/twin_cue.h"
#include "cue/composite/twin_relators.h"
#include "cue/logistic.h"
#include "cue/make_cues.h"
#include "cue/maker/twin_arr_relator.h"
#include "cue/score_table.h"
#include "cue/template_form.h"
#include "featurevector/maps/sim_normers.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "tensor/compact_vec.h"

namespace {

// Two of them score the product of their values.
struct ValueCue : kvc_Cue {
  explicit ValueCue(float valueA) : value(valueA) {}
  float similarity(const kvc_Cue& other) const override {
    return value * static_cast<const ValueCue&>(other).value;
  }
  float value;
};

template <class Collection>
krt_TmplPtr<Collection> holding(const std::vector<float>& values) {
  const auto cue = krt_new<Collection>();
  for (const float value : values) cue->cueArr.appendEmpty().object = krt_new<ValueCue>(value);
  return cue;
}

TEST(SivCue, WeighsTheVectorsThatBothHave) {
  for (const bool quantised : {false, true}) {
    const auto add = [&](qfr_SivCue& cue, const kts_FloatVec& vec) {
      kbs_ObjectRef& element = cue.vecArr.appendEmpty();
      quantised ? element.setClone(kts_CompactVec(vec, 16)) : element.setClone(vec);
    };
    qfr_SivCue a, b;
    add(a, makeVec({1, 0}));
    EXPECT_EQ(a.similarity(b), 0);
    add(b, makeVec({0.6f, 0.8f}));
    add(b, makeVec({1, 1}));
    EXPECT_FATAL(a.similarity(b));  // without a weight
    a.wgtArr = makeVec({2});
    b.fermiCenter = 100;
    EXPECT_NEAR(a.similarity(b), kvc_logistic(2.8f), 1e-4);
    kbs_FloatArr similarities;
    b.vectorSimilarities(a, similarities);
    ASSERT_EQ(similarities.size(), 1);
    EXPECT_NEAR(similarities[0], 0.6f, 1e-3);

    EXPECT_FATAL((b.id = 1, a.similarity(b)));
    b.vecArr.clear();
    add(b, makeVec({1}));
    EXPECT_FATAL(a.similarity(b));
  }
}

qfr_FusedRelator fusedRelator(const kts_FloatVec& weights, const kvc_Relator& forEachPart) {
  qfr_FusedRelator relator;
  relator.weightArr = weights;
  for (int32_t i = 0; i < weights.size(); ++i)
    relator.relatorArr.appendEmpty().setClone(forEachPart);
  return relator;
}

// The first element less the second.
qfh_ClassifierCascade difference() {
  qfh_ClassifierCascade map;
  map.stages.appendEmpty().setClone(makeVec({1, -1}));
  map.lowerThresholds = makeVec({-4});
  map.upperThresholds = makeVec({4});
  return map;
}

TEST(FusedRelator, LeavesMissingScoresOutOfTheMean) {
  const auto ones = holding<qfr_FusedCue>({1, 1, 1});
  qfr_FusedRelator relator = fusedRelator(makeVec({1, 1, 2}), kvc_Relator());
  const auto score = [&](const std::vector<float>& parts) {
    return relator.relate(*holding<qfr_FusedCue>(parts), *ones);
  };
  EXPECT_FLOAT_EQ(score({0.8f, -1, 0.6f}), 2.0f / 3);
  EXPECT_EQ(score({NAN, 0, 0.75f, 100}), 0.5f);
  EXPECT_EQ(score({0.5f}), 0.5f);
  EXPECT_EQ(score({-1, -1, -1}), 0);
  EXPECT_EQ(holding<qfr_FusedCue>({0.5f, -1})->similarity(*ones), -0.25f);
  EXPECT_FATAL(relator.relate(*ones, ValueCue(1)));

  relator.scalarMap.setClone(difference());
  relator.weightArr[1] = 3;
  EXPECT_EQ(score({0.5f, -1, 0}), 3.5f / 8);
}

TEST(FusedRelator, ComparesTemplatesPartByPart) {
  std::mt19937 random(1);
  qfr_FusedCue a, b;
  for (const int32_t bits : {4, 8}) {
    a.cueArr.appendEmpty().setClone(compactCue(randomValues(random, 9), bits));
    b.cueArr.appendEmpty().setClone(compactCue(randomValues(random, 9), 16));
  }
  const Template formA = templateOf(a), formB = templateOf(b);
  EXPECT_TRUE(kvc_checkTemplate(formA.data()));
  Template expected = {uint32_t(formA.size()) * 4, 0x40101e, 0, 2, formA[4]};
  for (int32_t i = 0; i < 2; ++i)
    for (const uint32_t word : templateOf(a.part(i))) expected.push_back(word);
  EXPECT_EQ(formA, expected);

  kvc_CompactCueRelator compact;
  compact.simMap = kvc_SM_SOFT_FERMI_SIM;
  qfr_FusedRelator relator = fusedRelator(makeVec({1, 3}), compact);
  EXPECT_NEAR(relateMem(relator, formA, formB), relator.relate(a, b), 1e-4);
  relator.scalarMap.setClone(difference());
  EXPECT_NEAR(relateMem(relator, formA, formB), relator.relate(a, b), 1e-4);

  EXPECT_FATAL((relator.weightArr.resize(1), relateMem(relator, formA, formB)));
  EXPECT_FATAL((relator.relatorArr.setSize(1), relateMem(relator, formA, formB)));
  expected[0] -= 4;  // the last part now ends beyond the whole
  EXPECT_FATAL(relateMem(relator, expected, formB));
}

TEST(GroupRelator, CombinesTheScoresOfTheMembers) {
  const struct {
    qfr_GroupSimType type;
    bool negSimHandling;
    std::vector<float> scores;
    float expected;
  } cases[] = {
      {qfr_GS_AVG, false, {0.2f, 0.6f}, 0.4f},
      {qfr_GS_AVG, false, {0.2f, -0.6f}, 0},
      {qfr_GS_AVG, true, {0.2f, -0.6f, 0}, 0.1f},
      {qfr_GS_AVG, true, {-0.2f}, -1},
      {qfr_GS_RMS, false, {0.2f, -0.6f}, 0.4472136f},
      {qfr_GS_RMC, false, {0.2f, -0.6f}, 0},
      {qfr_GS_RMC, false, {0.5f, 0.5f}, 0.50003466f},
      {qfr_GS_MAX, true, {-0.2f, -0.6f}, -0.2f},
      {qfr_GS_MAX, false, {}, 0},
      {qfr_GS_MED, false, {0.9f, 0.1f, 0.5f, 0.7f}, 0.7f},
      {qfr_GS_MED, false, {}, 0},
  };
  qfr_GroupRelator relator;
  for (const auto& c : cases) {
    SCOPED_TRACE(qfr_groupSimTypeNames.name(c.type));
    relator.simType = c.type;
    relator.negSimHandling = c.negSimHandling;
    EXPECT_FLOAT_EQ(relator.relate(*holding<qfr_GroupCue>(c.scores), ValueCue(1)), c.expected);
    EXPECT_FLOAT_EQ(relator.relate(ValueCue(1), *holding<qfr_GroupCue>(c.scores)), c.expected);
  }
  relator.negSimHandling = true;
  EXPECT_FATAL(relator.relate(*holding<qfr_GroupCue>({1}), ValueCue(1)));
}

TEST(GroupRelator, ScoresEachMemberAgainstTheWholeOtherGroup) {
  const auto a = holding<qfr_GroupCue>({1, -1}), b = holding<qfr_GroupCue>({0.25f, 0.75f});
  qfr_GroupRelator relator;
  relator.simType = qfr_GS_AVG;
  EXPECT_EQ(relator.relate(*a, *b), 0.25f);  // the second member's mean counts as 0
  EXPECT_EQ(relator.relate(*b, *a), 0);
  EXPECT_EQ(a->similarity(*b), 0.75f);
  EXPECT_EQ(b->similarity(ValueCue(-1)), 0);
}

constexpr qfh_TwinFusion fusion = {0.2f, 0.8f, 0, 1, 0.4f, 0.6f, 0, 0.25f, 0.75f, 1, 0.5f, 0.5f};

krt_TmplPtr<qfh_TwinCue> twin(float first, std::optional<float> second = {}) {
  const auto cue = krt_new<qfh_TwinCue>();
  cue->first.object = krt_new<ValueCue>(first);
  if (second) cue->second.object = krt_new<ValueCue>(*second);
  return cue;
}

TEST(TwinRelators, MixInTheSecondScoreOnlyInTheBand) {
  const struct {
    float first;
    std::optional<float> second;
    float expected;
  } cases[] = {{0.1f, 1, 0},     {0.3f, 1, 0.125f},  {0.7f, 0, 0.875f},
               {0.9f, 0, 1},     {0.5f, {}, 0.5f},   {0.5f, 1, 0.7083333f},
               {0.5f, 2, 0.75f}, {0.4f, 0.6f, 0.5f}, {0.6f, 0.4f, 0.5f}};
  qfh_TwinRelator relator;
  relator.fusion = fusion;
  qfh_TwinArrRelator arrRelator;
  arrRelator.firstRelator.setClone(qfh_TwinCue1Relator());
  arrRelator.secondRelator.setClone(qfh_TwinCue2Relator());
  arrRelator.fusion = fusion;

  kbs_ObjectArr gallery;
  for (const auto& c : cases) gallery.appendEmpty().object = twin(c.first, c.second);
  kbs_FloatArr scores;
  arrRelator.relateArr(*twin(1, 1), gallery, scores);
  ASSERT_EQ(scores.size(), gallery.size());
  for (int32_t i = 0; i < scores.size(); ++i) {
    EXPECT_NEAR(relator.relate(*twin(1, 1), gallery[i].as<kvc_Cue>()), cases[i].expected, 1e-6)
        << i;
    EXPECT_NEAR(scores[i], cases[i].expected, 1e-6) << i;
  }
  EXPECT_EQ(relator.relate(*twin(1, 1), *twin(0.5f, -1)), 0.25f);
  relator.fusion.lowerBound2 = 0.2f;
  EXPECT_FLOAT_EQ(relator.relate(*twin(1, 1), *twin(0.5f, 0.6f)), 0.5f);
  EXPECT_EQ(qfh_TwinCue2Relator().relate(*twin(1, 1), *twin(1)), -1);
  EXPECT_FATAL(relator.relate(*twin(1, 1), qfh_TwinCue()));
}

TEST(TwinRelators, EmptyRangesGiveNumbers) {
  qfh_TwinRelator relator;
  relator.fusion = {0.5f, 0.5f, 0, 0, 0.5f, 0.5f, 0.125f, 0.25f, 0.75f, 1, 0, 0};
  EXPECT_EQ(relator.relate(*twin(1), *twin(0.4f)), 0.125f);
  EXPECT_EQ(relator.relate(*twin(1), *twin(0.5f)), 0.25f);
  EXPECT_EQ(relator.relate(*twin(1, 1), *twin(0.5f, 1)), 0.25f);
  EXPECT_EQ(relator.relate(*twin(1), *twin(0.6f)), 1);
}

TEST(TwinArrRelator, NormalisesBeforeAndAfterTheFusion) {
  qfh_TwinArrRelator relator;
  relator.firstRelator.setClone(kvc_ArrRelator());
  relator.secondRelator.setClone(qfh_TwinCue2Relator());
  relator.fusion = fusion;
  kbs_ObjectArr gallery;
  for (const float first : {0.0f, 0.8f}) gallery.appendEmpty().object = twin(first);
  kbs_FloatArr scores;
  relator.firstNormer.setClone(qfs_AvgSimNormer());  // to 0.3 and 0.7
  relator.relateArr(*twin(1), gallery, scores);
  EXPECT_NEAR(scores[1], 0.875f, 1e-6);
  relator.secondNormer = relator.firstNormer;
  relator.relateArr(*twin(1), gallery, scores);
  EXPECT_NEAR(scores[1], 0.6875f, 1e-6);
  EXPECT_FATAL((relator.secondRelator.clear(), relator.relateArr(*twin(1), gallery, scores)));
}

TEST(TwinCue, ScoresTheMeanOfItsHalves) {
  EXPECT_FLOAT_EQ(twin(0.8f, 0.6f)->similarity(*twin(1, 1)), 0.7f);
  EXPECT_EQ(twin(0.8f)->similarity(*twin(1, 1)), 0.8f);
  EXPECT_FATAL(twin(1, 1)->similarity(*twin(1)));
}

TEST(TwinRelator, ComparesTemplatesWithAndWithoutASecondHalf) {
  qfh_TwinCue a, b;
  EXPECT_EQ(templateOf(a), (Template{20, 0x415014, 0, 0, ~(20u + 0x415014)}));
  const Template empty = templateOf(a);
  a.first.setClone(compactCue({1, 0, 0, 0, 0}, 16));
  b.first.setClone(compactCue({0, 1, 0, 0, 0}, 4));  // scores 0.5
  a.second.setClone(compactCue({1, 0}, 8));
  const Template single = templateOf(b);
  b.second = a.second;
  const Template formA = templateOf(a), formB = templateOf(b);
  for (const Template& form : {formA, single}) EXPECT_TRUE(kvc_checkTemplate(form.data()));

  qfh_TwinRelator relator;
  relator.fusion = fusion;
  relator.firstRelator.setClone(kvc_CompactCueRelator());
  EXPECT_FATAL(relateMem(relator, formA, formA));
  relator.secondRelator = relator.firstRelator;
  EXPECT_EQ(relateMem(relator, formA, formA), 1);
  EXPECT_NEAR(relateMem(relator, formA, formB), 0.70833f, 1e-4);
  EXPECT_NEAR(relateMem(relator, formA, single), 0.5f, 1e-4);
  EXPECT_FATAL(relateMem(relator, formA, empty));
}

}  // namespace
