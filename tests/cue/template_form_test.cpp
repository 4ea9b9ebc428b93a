#include "cue/template_form.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "cue/logistic.h"

TEST(TemplateForm, CheckFindsDamage) {
  std::vector<uint32_t> form = {0, 0x15010, 0, 12345, 0, 99};
  form[0] = uint32_t(form.size()) * 4;
  kvc_sealTemplate(form.data(), int32_t(form.size()), 4);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  for (size_t bit = 0; bit < form.size() * 32; ++bit) {
    if (bit < 32 && bit > 4) continue;  // a longer form would reach beyond this one
    std::vector<uint32_t> damaged = form;
    damaged.resize(32);
    damaged[bit / 32] ^= 1u << (bit % 32);
    EXPECT_FALSE(kvc_checkTemplate(damaged.data())) << bit;
  }
}

TEST(TemplateForm, CheckLimitsTheLength) {
  EXPECT_FALSE(kvc_checkTemplate(nullptr));
  const uint32_t endless = 0xFFFFFFFF;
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
  const struct {
    float x, score;
  } cases[] = {{0, 0.5f},          {-10, 4.53979e-5f}, {10, 0.99999f},      {-10.3f, 1e-5f},
               {1e6f, 0.99999f},   {-1e6f, 1e-5f},     {0x1p31f, 0.99999f}, {INFINITY, 0.99999f},
               {-INFINITY, 1e-5f}, {NAN, 1e-5f},       {9.5f, 0.999925f}};
  for (const auto& [x, score] : cases) EXPECT_EQ(kvc_logistic(x), score) << x;
  for (float x = -9.99f; x < 9.99f; x += 0.01f)
    EXPECT_NEAR(kvc_logistic(x), 1 / (1 + std::exp(-x)), 0.004) << x;
}
