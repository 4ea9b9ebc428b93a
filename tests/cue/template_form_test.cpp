/*
 * Checks the sum and length that guard a template, and the logistic curve that maps scores. A form
 * is sealed and then damaged bit by bit, or given a length at the limit. The curve is checked at
 * chosen points, against the exact formula, and in its version for whole arrays, which must agree
 * with the single one at every vector level.
 */
#include "cue/template_form.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "cue/logistic.h"
#include "support/vector_levels.h"

TEST(TemplateForm, CheckFindsDamage) {
  std::vector<uint32_t> form = {0, 0x15010, 0, 12345, 0, 99};
  form[0] = uint32_t(form.size()) * 4;
  kvc_sealTemplate(form.data(), int32_t(form.size()), 4);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  for (size_t bit = 0; bit < form.size() * 32; ++bit) {
    // The length is 24 bytes. Flipping one of the bits 0 to 4 gives at most 28, while bit 5
    // already gives 56.
    if (bit < 32 && bit > 4) continue;  // a longer form would reach beyond this one
    std::vector<uint32_t> damaged = form;
    // The added zeros give the check real words to read when the damaged length is 28 bytes, one
    // word more than the form has.
    damaged.resize(32);
    damaged[bit / 32] ^= 1u << (bit % 32);
    EXPECT_FALSE(kvc_checkTemplate(damaged.data())) << bit;
  }
}

TEST(TemplateForm, CheckLimitsTheLength) {
  EXPECT_FALSE(kvc_checkTemplate(nullptr));
  const uint32_t endless = 0xFFFFFFFF;
  // There is just this one word, so the length alone must lead to the refusal.
  EXPECT_FALSE(kvc_checkTemplate(&endless));
  for (const auto& [words, accepted] : {std::pair(65535, true), std::pair(65536, false)}) {
    std::vector<uint32_t> form(size_t(words), 7);
    form[0] = uint32_t(words) * 4;
    form[2] = 0;
    kvc_sealTemplate(form.data(), words, 2);
    EXPECT_EQ(kvc_checkTemplate(form.data()), accepted) << words;
  }
}

TEST(Logistic, FollowsTheCurveAndSaturates) {
  // Beyond about 10 either way the score jumps to a fixed bound: -10 still gives 4.5e-5, but -10.3
  // gives 1e-5. NaN counts as the lowest score.
  const struct {
    float x, score;
  } cases[] = {{0, 0.5f},          {-10, 4.53979e-5f}, {10, 0.99999f},      {-10.3f, 1e-5f},
               {1e6f, 0.99999f},   {-1e6f, 1e-5f},     {0x1p31f, 0.99999f}, {INFINITY, 0.99999f},
               {-INFINITY, 1e-5f}, {NAN, 1e-5f},       {9.5f, 0.999925f}};
  for (const auto& [x, score] : cases) EXPECT_EQ(kvc_logistic(x), score) << x;
  for (float x = -9.99f; x < 9.99f; x += 0.01f)
    EXPECT_NEAR(kvc_logistic(x), 1 / (1 + std::exp(-x)), 0.004) << x;
}

TEST(Logistic, GivesTheSameBitsInLanes) {
  std::vector<float> values = {NAN, INFINITY, -INFINITY, 1e6f, -1e6f, 0x1p31f, -0.0f, 0.123f};
  // Steps of a quarter are exact in a float, so the offsets fall just beside and right on each
  // border.
  for (float border = -11; border <= 11; border += 0.25f)
    for (const float off : {-0.1f, -1e-5f, -1e-6f, 0.0f, 1e-6f, 4e-6f, -5e-6f, 0.07f})
      values.push_back(border + off);
  atEveryVectorLevel([&] {
    // The scores replace their inputs, so each level works on a fresh copy.
    std::vector<float> scores = values;
    kvc_logistics(scores.data(), int32_t(scores.size()));
    for (size_t i = 0; i < values.size(); ++i)
      ASSERT_EQ(scores[i], kvc_logistic(values[i])) << values[i];
  });
}
