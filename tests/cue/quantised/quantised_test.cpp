/*
 * Checks quantised cues from their making to their comparison. A quantizer turns features into
 * small codes packed in words, a cue carries them in and out of its template form, and a relator
 * correlates the codes of two cues with weights. Expected scores are worked out by hand where the
 * codes are simple. Elsewhere the fast loop is held against the plain one, or the bits of the
 * scores against a fingerprint.
 */
#include <gtest/gtest.h>

#include <bit>

#include "cue/logistic.h"
#include "cue/make_cues.h"
#include "cue/quantised/quantizer.h"
#include "cue/template_form.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/model_text.h"
#include "support/vector_levels.h"

namespace {

TEST(QuantisedCue, EmptyTemplateIsAHeader) {
  const Template form = templateOf(qqc_Cue());
  // The header takes 11 words, and word 0 gives the length in bytes: 11 * 4 = 44.
  ASSERT_EQ(form.size(), 11u);
  EXPECT_EQ(form[0], 44u);
  EXPECT_EQ(form[1], 0x423002u);
  // These are the bits of 1.0f.
  EXPECT_EQ(form[7], 0x3F800000u);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
}

TEST(QuantisedCue, ReadsItsTemplate) {
  qqc_Cue cue = quantisedCue({0x01234567, 0x89abcdef}, -3);
  cue.invNorm = 0.37f;
  cue.imageStamp = 0xdeadbeef;
  const Template form = templateOf(cue);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  qqc_Cue back;
  // The 100 is the number of words that may be read; the result is the number that the template
  // really takes.
  EXPECT_EQ(back.memRead(form.data(), 100), int32_t(form.size()));
  EXPECT_EQ(templateOf(back), form);
  EXPECT_EQ(back.invNorm, 0.37f);

  Template announcesMore = form;
  announcesMore[9] = 3;
  announcesMore[10] = 0;
  // Sealing again makes the sum fit the changed count, so that the refusal comes from the missing
  // data and not from the sum.
  kvc_sealTemplate(announcesMore.data(), int32_t(form.size()), 10);
  EXPECT_FATAL(back.memRead(announcesMore.data(), 100));
  EXPECT_FATAL(back.memRead(form.data(), int32_t(form.size()) - 1));
}

TEST(Quantizer, CountsTheThresholdsReached) {
  qqc_Quantizer quantizer;
  quantizer.qtmExp = 4;
  for (int32_t code = 0; code < 9; ++code) {
    quantizer.idxArr.append(code);
    // Each code gets the thresholds -3 to 11. A value's code is the number of thresholds it
    // reaches, equality included: -3.5 gives 0, -3 gives 1, 0.5 gives 4, 10.9 gives 14, and 11 and
    // 100 both give 15.
    for (int32_t i = 0; i < 15; ++i) quantizer.thrArr.append(float(i - 3));
  }
  kts_FloatVec values(9);
  const float in[] = {-3.5f, -3, 0.5f, 10.9f, 11, 100, 0, -3, 3};
  std::copy(std::begin(in), std::end(in), values.begin());
  qqc_Cue cue;
  cue.format = 5;
  quantizer.quantize(values, cue);
  EXPECT_EQ(cue.format, 5);
  EXPECT_EQ(cue.packSize, 8);
  ASSERT_EQ(cue.data.size(), 2);
  // The first code stands in the lowest four bits, so the word reads backwards: 0, 1, 4, e, f, f,
  // 4, 1. The ninth code, 7 for the value 3, begins a second word.
  EXPECT_EQ(uint32_t(cue.data[0]), 0x14ffe410u);
  EXPECT_EQ(cue.data[1], 7);

  // The indices count in the mapped vector, which lacks the first two values: 3, 0.5 and 10.9.
  qqc_Quantizer mapping = quantizer;
  mapping.vecMap = objectFrom("qfs_SubVecMap 1.00 offset = 2 size = -1");
  mapping.idxArr.clear();
  mapping.idxArr.append(6).append(0).append(1);
  mapping.quantize(values, cue);
  ASSERT_EQ(cue.data.size(), 1);
  // The codes are 7 for 3, 4 for 0.5 and e for 10.9, again from the lowest bits up. The thresholds
  // left over from the six dropped indices do no harm.
  EXPECT_EQ(cue.data[0], 0xe47);

  // Nine values have the indices 0 to 8, so 9 is the first one outside.
  quantizer.idxArr[3] = 9;
  EXPECT_FATAL(quantizer.quantize(values, cue));
  // The index is mended first, so that the next failure can come only from the thresholds: nine
  // codes need 9 * 15 = 135 of them, not 100.
  quantizer.idxArr[3] = 0;
  quantizer.thrArr.resize(100);
  EXPECT_FATAL(quantizer.quantize(values, cue));
  EXPECT_FATAL(qqc_Quantizer().quantize(values, cue));
}

TEST(QuantisedCorrelation, MergesTheTailAndKeepsTheMean) {
  kbs_FloatArr weights(128);
  for (int32_t i = 0; i < 128; ++i) weights[i] = float(i);
  qqc_Correlation correlation;
  // At 4 bits the 128 weights cover 16 words. A quarter of these, the last 4, are merged: the 8
  // weights of such a word become their mean, which leaves 12 * 8 + 4 = 100 weights.
  correlation.prepare(weights, 4, 0.25f, 0);
  EXPECT_EQ(correlation.headWords(), 12);
  ASSERT_EQ(correlation.weights().size(), 100);
  EXPECT_EQ(correlation.weights()[95], 95);
  EXPECT_EQ(correlation.weights()[96], 99.5f);  // of 96 to 103
  EXPECT_EQ(correlation.weights()[99], 123.5f);
}

// Ordinary weights, which the fast loop adds in any order, and weights so far apart that the
// order shows.
TEST(QuantisedCorrelation, IsTheSameAsCodeByCode) {
  atEveryVectorLevel([] {
    // Seeded inside the lambda, so that each vector level gets the same cases.
    std::mt19937 random(3);
    // The width 4 is repeated to get more random draws, as it is the one width that is also tried
    // with merged words.
    for (const int32_t bits : {4, 4, 4, 4, 4, 3, 5, 8, 16})
      for (const int32_t words : {0, 1, 7, 8, 9, 33, 64})
        for (const float fraction : {0.0f, 0.3f, 1.0f})
          for (const bool farApart : {false, true}) {
            if (bits != 4 && fraction != 0) continue;
            // Codes don't cross words, so 3 bits give 10 codes to a word and 5 bits give 6, with
            // the remaining bits unused.
            kbs_FloatArr weights(words * (32 / bits));
            for (float& weight : weights) {
              weight = float(random()) * 0x1p-32f + 0.01f;
              if (farApart && random() % 8 == 0) weight *= 1e12f;
            }
            kbs_FloatArr thresholds(int32_t(random() % 4));
            // The thresholds lie between -700 and 99, so that some comparisons stop early and
            // others run to the end.
            for (float& threshold : thresholds) threshold = float(int32_t(random() % 800)) - 700;
            qqc_Correlation correlation;
            correlation.prepare(weights, bits, fraction, 0.125f);
            // The extra word keeps the vectors from being empty when no words are compared.
            std::vector<uint32_t> a(size_t(words) + 1), b(a.size());
            for (uint32_t& word : a) word = uint32_t(random());
            for (uint32_t& word : b) word = uint32_t(random());
            // Comparing the bits is stricter than comparing floats: it tells 0 from -0, and it
            // lets equal NaNs pass.
            ASSERT_EQ(std::bit_cast<uint32_t>(correlation(a.data(), b.data(), thresholds)),
                      std::bit_cast<uint32_t>(correlation.plain(a.data(), b.data(), thresholds)))
                << bits << " bits, " << words << " words, " << fraction << ", " << farApart;
          }
  });
}

TEST(QuantisedRelator, CorrelatesCodesAroundZero) {
  const qqc_Cue high = quantisedCue({0xffffffff}), low = quantisedCue({0});
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(8, 1.0f)}.readInto(relator);
  // Codes count from the middle of their range, 7.5 for 4 bits. Eight codes of 15 against
  // themselves give 8 * 7.5 * 7.5 = 450, and against codes of 0 the same with a minus sign.
  EXPECT_EQ(relator.rawRelate(high, high), 450);
  EXPECT_EQ(relator.relate(high, low), -450);
  EXPECT_EQ(relateMem(relator, templateOf(high), templateOf(low)), -450);

  RelatorText{.weights = {0, 4, 0, 4, 0, 4, 0, 4}, .unbiasExp = "0"}.readInto(relator);
  // Four codes have the weight 4 and the others 0: 4 * 4 * 56.25 = 900.
  EXPECT_EQ(relator.rawRelate(high, high), 900);
}

// Scores are compared with trained thresholds, whatever the machine.
TEST(QuantisedRelator, ScoresAreTheSameEverywhere) {
  atEveryVectorLevel([] {
    std::mt19937 random(5);
    std::vector<qqc_Cue> cues;
    for (int32_t i = 0; i < 12; ++i) {
      std::vector<uint32_t> words(40);
      // In every second cue the mask clears the top bit of each code. Its codes stay at 7 or less,
      // below the middle, which gives pairs that correlate clearly besides the random ones.
      for (uint32_t& word : words) word = uint32_t(random()) & (i % 2 ? 0x77777777 : ~0u);
      cues.push_back(quantisedCue(words));
    }
    // 40 words of 8 codes need 320 weights.
    std::vector<float> weights(320), scores;
    for (float& weight : weights) weight = float(random() % 1000 + 1) / 700;
    qqc_Relator relator;
    RelatorText{.weights = weights, .groupFraction = "0.4", .simFactor = "0.001"}.readInto(relator);
    for (const qqc_Cue& a : cues)
      for (const qqc_Cue& b : cues) scores.push_back(relator.relate(a, b));
    // The 12 cues give 144 ordered pairs, and their order is part of what is compared, so neither
    // the loops nor the random draws may be rearranged.
    expectBits("quantised template scores", scores.data(), int64_t(scores.size()));
  });
}

TEST(QuantisedRelator, StopsAtAThreshold) {
  const qqc_Cue a = quantisedCue(std::vector<uint32_t>(16, 0xffffffff));
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(128, 1.0f),
              .thresholds = "kbs_FloatArr size = 2 ( 1e9, 0 )",
              .groupFraction = "1"}
      .readInto(relator);
  // The sum after 4 of the 16 words is 1800, far below the first threshold of 1e9, so the
  // comparison ends there. All the words would give 7200.
  EXPECT_EQ(relator.rawRelate(a, a), 450 * 4);  // a quarter of the words
}

TEST(QuantisedRelator, CountsTheSamePictureLess) {
  qqc_Cue a = quantisedCue({0xffffffff}), b = a;
  a.imageStamp = b.imageStamp = 9;
  qqc_Relator relator;
  const RelatorText text{.weights = std::vector<float>(8, 1.0f),
                         .simFactor = "0.02",
                         .logisticMap = "true",
                         .imageStampFactor = "0.5"};
  text.readInto(relator);
  // The raw score of 450 times the factor 0.02 is 9.
  const float score = kvc_logistic(9);
  EXPECT_EQ(relator.relate(a, b), score);  // above the threshold for cues
  // Between templates the equal stamps halve the score, after the logistic map. One differing
  // stamp, as below, restores it.
  EXPECT_EQ(relateMem(relator, templateOf(a), templateOf(b)), score * 0.5f);
  b.imageStamp = 8;
  EXPECT_EQ(relateMem(relator, templateOf(a), templateOf(b)), score);
  EXPECT_EQ(relator.imageStamp(b), 8u);
  const Template form = templateOf(b);
  EXPECT_EQ(relator.imageStampMem(form.data(), int32_t(form.size())), 8u);
}

TEST(QuantisedRelator, ComparesOnlyLikeTemplates) {
  const Template good = templateOf(quantisedCue({1, 2}));
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(16, 1.0f), .cueFormatId = "7"}.readInto(relator);
  EXPECT_GT(relateMem(relator, good, good), 0);
  // Each pair puts a wrong value into one header word of an otherwise good template. Both orders
  // are tried, since the odd one may stand on either side.
  for (const auto& [word, value] : {std::pair(0, 48u), std::pair(0, 400u), std::pair(1, 0x15010u),
                                    std::pair(3, 8u), std::pair(4, 8u), std::pair(5, 5u)}) {
    Template other = good;
    other[size_t(word)] = value;
    EXPECT_FATAL(relateMem(relator, good, other)) << word;
    EXPECT_FATAL(relateMem(relator, other, good)) << word;
  }
  const Template foreign = templateOf(quantisedCue({1, 2}, 8));  // like itself, but not expected
  EXPECT_FATAL(relateMem(relator, foreign, foreign));
  // One word holds 8 codes, but the relator has 16 weights.
  EXPECT_FATAL(relator.relate(quantisedCue({1}), quantisedCue({1})));
}

TEST(QuantisedRelator, TakesAnyFractionThatMergesNothing) {
  const qqc_Cue high = quantisedCue({0xffffffff});
  qqc_Relator relator;
  RelatorText{.weights = std::vector<float>(4, 1.0f), .bits = 8, .groupFraction = "-1"}.readInto(
      relator);
  // Codes of 8 bits have their middle at 127.5, and a word holds four of them.
  EXPECT_EQ(relator.rawRelate(high, high), 4 * 127.5f * 127.5f);
}

TEST(QuantisedRelator, RefusesImpossibleSettings) {
  const std::vector<float> weights(16, 1.0f);
  // Each case spoils one setting, or joins two that don't go together, as merging does with codes
  // of 8 bits.
  const RelatorText cases[] = {{.weights = weights, .bits = 0},
                               {.weights = weights, .bits = 32},
                               {.weights = weights, .groupFraction = "-0.5"},
                               {.weights = weights, .groupFraction = "1.6"},
                               {.weights = weights, .bits = 8, .groupFraction = "0.5"}};
  for (const RelatorText& text : cases) {
    qqc_Relator relator;
    // The settings are refused while they are read, before anything is compared.
    EXPECT_FATAL(text.readInto(relator)) << text.str();
  }
  // A relator that was never given weights can't compare even two empty cues.
  EXPECT_FATAL(qqc_Relator().relate(qqc_Cue(), qqc_Cue()));
}

}  // namespace
