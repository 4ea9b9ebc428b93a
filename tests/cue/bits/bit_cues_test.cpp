/*
 * Holds bit-packed cues to scores worked out by hand, and the packed forms to the unpacked ones.
 * bitCue and bitVectors build inputs with a known number of leading ones, so the similarities are
 * simple fractions. A pair is then scored as plain vectors, as a packed cue and as written
 * templates, repeated at the available vector levels, and the results must be exactly equal.
 * Further cases check which malformed inputs end in a fatal error and how a cascade behaves when
 * one of its stages is itself a cascade.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cmath>

#include "cue/bits/bit_cue.h"
#include "cue/bits/bit_distance.h"
#include "cue/bits/bit_vec_arr_cue.h"
#include "cue/bits/classifier_cascade.h"
#include "cue/composite/siv_cue.h"
#include "cue/logistic.h"
#include "cue/make_cues.h"
#include "cue/score_table.h"
#include "cue/template_form.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/vector_levels.h"

namespace {

TEST(BitDistance, CountsEveryDifferingBit) {
  std::mt19937 random(1);
  uint32_t a[41], b[41];
  for (int i = 0; i < 41; ++i) {
    a[i] = uint32_t(random());
    // Words 1 to 8 differ in all 32 bits, so the count reaches 8 * 32 = 256 after eight words,
    // more than a single byte can hold.
    b[i] = i < 9 ? ~a[i] : uint32_t(random());
  }
  atEveryVectorLevel([&] {
    uint32_t expected = 0;
    for (int32_t words = 0; words < 40; ++words) {
      EXPECT_EQ(qfh_hammingDistance(a + 1, b + 1, words), expected) << words;
      if (words == 32) {
        EXPECT_EQ(qfh_hammingDistance1024(a + 1, b + 1), expected);
      }
      // Added after the comparison, so `expected` covers words 1 to `words` at the time of the
      // check; the last pass adds index 40, the final element.
      expected += uint32_t(std::popcount(a[words + 1] ^ b[words + 1]));
    }
    EXPECT_EQ(qfh_hammingDistance(a, b, -3), 0u);
  });
}

// The first `ones` of so many bits are set.
qfh_BitCue bitCue(int32_t size, int32_t ones) {
  kts_FloatVec values(size);
  std::fill_n(values.begin(), ones, 1.0f);
  return qfh_BitCue(values);
}

TEST(BitCue, SetsABitForEachPositiveElement) {
  // Only 1e-30f and 2 are above zero, which sets bits 0 and 5, lowest bit first. NAN fails the
  // comparison like zero does.
  const qfh_BitCue cue(makeVec({1e-30f, 0, -0.0f, -1, NAN, 2}));
  EXPECT_EQ(cue.size, 6);
  EXPECT_EQ(valuesOf(cue.bitArr), std::vector{0b100001});
  EXPECT_EQ(valuesOf(bitCue(40, 40).bitArr), (std::vector{-1, 0xff}));
  EXPECT_FATAL(qfh_BitCue{kbs_IntObj(1)});
}

TEST(BitCue, ScoresTheFractionOfEqualBits) {
  // The cues differ in bits 10 to 19, so 1 - 10 / 40 = 0.75.
  EXPECT_EQ(bitCue(40, 10).similarity(bitCue(40, 20)), 0.75f);
  EXPECT_EQ(bitCue(32, 0).similarity(bitCue(32, 32)), 0);
  // The size of 40 on the left makes two words count. The second words are 0xff and 0xffffffff, 24
  // bits apart, and 1 - 24 / 40 = 0.4.
  EXPECT_EQ(bitCue(40, 40).similarity(bitCue(70, 70)), 0.4f);  // the second word counts whole
  EXPECT_TRUE(std::isnan(qfh_BitCue().similarity(qfh_BitCue())));
  qfh_BitCue tooShort = bitCue(40, 0);
  // The size still says 40 bits, which need two words, but one word is left.
  tooShort.bitArr.resize(1);
  EXPECT_FATAL(bitCue(40, 0).similarity(tooShort));
  EXPECT_FATAL(bitCue(40, 0).similarity(floatCue({1})));
}

qfr_SivCue bitVectors(std::initializer_list<int32_t> ones) {
  qfr_SivCue cue;
  for (const int32_t count : ones) cue.vecArr.appendEmpty().setClone(bitCue(40, count));
  // Three weights, so callers pass three counts; packing refuses a cue whose weights and vectors
  // differ in number.
  cue.wgtArr = makeVec({0.5f, 0.25f, 0.25f});
  return cue;
}

TEST(BitVecArrCue, WritesItsTemplate) {
  const qfh_BitVecArrCue cue(bitVectors({1, 33, 0}));
  Template form = templateOf(cue);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  form.pop_back();
  // Words 3 to 5 are 3 vectors, 40 bits and 2 words per vector. Word 7 is the factor 4 * 65536,
  // the weights are scaled by 2^30 (0.5 gives 1 << 29), and the bits follow, two words per vector.
  // With the word removed above that makes 18 words, the 72 bytes named at the front.
  EXPECT_EQ(form, (Template{72, 0x41501d, 0, 3, 40, 2, 32768, 262144, 1 << 29, 1 << 28, 1 << 28, 1,
                            0, 0xffffffff, 1, 0, 0}));
  EXPECT_FATAL(cue.memWrite(form.data(), 17));
}

TEST(BitVecArrCue, CuesAndTemplatesScoreAlike) {
  qfr_SivCue a = bitVectors({0, 0, 0});
  const qfr_SivCue b = bitVectors({10, 20, 40});
  // The third pair has similarity 0, so this weight drops out against b. Against itself a has
  // similarities of 1 and the weights sum to 0.5 + 0.25 - 0.25 = 0.5, exactly the center, hence
  // kvc_logistic(0).
  a.wgtArr[2] = -0.25f;
  const float expected = kvc_logistic((0.5f * 0.75f + 0.25f * 0.5f - 0.5f) * 4);
  const qfh_BitVecArrCue packedA(a), packedB(b);
  const qfh_BitVecArrCueRelator relator;
  atEveryVectorLevel([&] {
    EXPECT_EQ(a.similarity(b), expected);
    EXPECT_EQ(relator.relate(packedA, packedB), expected);
    EXPECT_EQ(relateMem(relator, templateOf(packedA), templateOf(packedB)), expected);
    EXPECT_EQ(relateMem(relator, templateOf(packedA), templateOf(packedA)), kvc_logistic(0));
  });
}

// Vectors of two and of four words have loops of their own.
TEST(BitVecArrCue, ScoresVectorsOfAnyLengthAsTheirBitCuesDo) {
  // These lengths take 1, 2, 3, 4, 7 and 8 words per vector; 20 and 200 also leave the last word
  // partly filled.
  for (const int32_t bits : {20, 64, 96, 128, 200, 256}) {
    qfr_SivCue a, b;
    for (const int32_t ones : {bits, bits / 2}) {
      a.vecArr.appendEmpty().setClone(bitCue(bits, ones));
      b.vecArr.appendEmpty().setClone(bitCue(bits, ones / 3));
    }
    a.wgtArr = b.wgtArr = makeVec({0.75f, 0.25f});
    const qfh_BitVecArrCue packedA(a), packedB(b);
    atEveryVectorLevel([&] {
      EXPECT_EQ(packedA.similarity(packedB), a.similarity(b)) << bits;
      EXPECT_EQ(relateMem(qfh_BitVecArrCueRelator(), templateOf(packedA), templateOf(packedB)),
                a.similarity(b))
          << bits;
    });
  }
}

TEST(BitVecArrCue, FactorsAbove32767AreUnsigned) {
  qfh_BitVecArrCue cue(bitVectors({0, 0, 0}));
  // The factor sits in the upper half of its word, where 40000 sets the sign bit. Read as signed
  // it would turn negative and push the score of equal templates towards 0 instead of the upper
  // limit.
  cue.fermiFactor = 40000;
  const Template form = templateOf(cue);
  EXPECT_EQ(form[7], 40000u << 16);
  EXPECT_EQ(relateMem(qfh_BitVecArrCueRelator(), form, form), 0.99999f);
}

TEST(BitVecArrCue, RefusesWhatItCannotHold) {
  const auto packed = [](const auto& change) {
    qfr_SivCue source = bitVectors({1, 2, 3});
    change(source);
    return templateOf(qfh_BitVecArrCue(source));
  };
  EXPECT_FATAL(packed([](qfr_SivCue& cue) { cue.wgtArr.resize(2); }));
  EXPECT_FATAL(packed([](qfr_SivCue& cue) { cue.vecArr[1].setClone(bitCue(41, 0)); }));
  EXPECT_FATAL(packed([](qfr_SivCue& cue) { cue.vecArr[1].setClone(floatCue({1})); }));
  EXPECT_FATAL(packed([](qfr_SivCue& cue) { cue.fermiCenter = -0.5f; }));
  EXPECT_FATAL(packed([](qfr_SivCue& cue) { cue.wgtArr[0] = 2; }));
  qfh_BitVecArrCue hollow(bitVectors({1, 2, 3}));
  // Only the count grows; the arrays behind it still hold three vectors.
  hollow.size = 100000000;
  EXPECT_FATAL(hollow.memSize());
}

TEST(BitVecArrCueRelator, RefusesTemplatesThatDoNotMatchOrDoNotFit) {
  const qfh_BitVecArrCueRelator relator;
  const Template form = templateOf(qfh_BitVecArrCue(bitVectors({1, 2, 3})));
  const auto with = [&](size_t word, uint32_t value) {
    Template changed = form;
    changed[word] = value;
    return changed;
  };
  EXPECT_FATAL(relateMem(relator, form, with(6, 1)));
  // Both templates are changed alike here and below, so they match each other and the refusal has
  // to come from the sizes: four vectors would need more words than the template has.
  EXPECT_FATAL(relateMem(relator, with(3, 4), with(3, 4)));
  EXPECT_FATAL(relateMem(relator, with(5, 1), with(5, 1)));
  // 3 * 0x55555556 is 0x100000002, which wraps to 2 in 32 bits and would look as if it fitted.
  EXPECT_FATAL(relateMem(relator, with(5, 0x55555556), with(5, 0x55555556)));
  // Without vectors the weighted sum is 0, so (0 - 0.5) * 4 = -2.
  EXPECT_EQ(relateMem(relator, with(3, 0), with(3, 0)), kvc_logistic(-2));
}

TEST(ClassifierCascade, StopsAtTheFirstStageThatIsSure) {
  qfh_ClassifierCascade inner;
  EXPECT_EQ(inner.map(makeVec({1})), 0);
  inner.stages.appendEmpty().setClone(makeVec({1, 1}));
  inner.lowerThresholds = makeVec({0});
  inner.upperThresholds = makeVec({2});
  // The sum 1 lies between the thresholds 0 and 2 and no stage follows, so the result is 0. The
  // third element is beyond the stage's vector and has no effect.
  EXPECT_EQ(inner.map(makeVec({0.5f, 0.5f, 100})), 0);
  EXPECT_EQ(inner.map(makeVec({3, 0})), 0.75f);
  EXPECT_EQ(inner.map(makeVec({-2, 0})), -1);
  EXPECT_FATAL(inner.map(makeVec({1})));

  qfh_ClassifierCascade outer;
  outer.stages.appendEmpty().setClone(inner);
  outer.stages.appendEmpty().setClone(makeVec({0, 1}));
  outer.lowerThresholds = makeVec({-1, -1});
  outer.upperThresholds = makeVec({1, 0});
  EXPECT_EQ(outer.map(makeVec({-2, 0})), 0);  // on the lower threshold, then on the upper one
  // The inner cascade gives -1, which is not below the outer lower threshold, so the second stage
  // decides: its sum 1 is 1 above the upper threshold 0, as 3 was above 2 in the inner one.
  EXPECT_EQ(outer.map(makeVec({-3, 1})), 0.75f);
  outer.lowerThresholds.resize(1);
  EXPECT_FATAL(outer.map(makeVec({0, 0})));
}

}  // namespace
