#include <gtest/gtest.h>

#include "cue/compact/compact_product.h"
#include "cue/compact/compact_relator.h"
#include "cue/make_cues.h"
#include "cue/template_form.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/vector_levels.h"

namespace {

kvc_PackedCodes codesOf(const std::vector<uint32_t>& words, int32_t size, int32_t bits) {
  return {words.data(), int64_t(words.size()) * 2, size, bits};
}

TEST(CompactCue, KeepsTheDotProduct) {
  const kvc_CompactCue cue = compactCue({1, -1}, 8);
  EXPECT_EQ(uint16_t(cue.data[0]), 0x817F);
  EXPECT_EQ(cue.data.size(), 2);
  EXPECT_FLOAT_EQ(cue.invNorm, 1.0f / 32512);
  EXPECT_FLOAT_EQ(cue.rawSimilarity(cue), 2);

  std::mt19937 random(1);
  const std::vector<float> a = randomValues(random, 300), b = randomValues(random, 300);
  float dot = 0;
  for (size_t i = 0; i < a.size(); ++i) dot += a[i] * b[i];
  for (const int32_t bits : {6, 8, 11, 16})
    EXPECT_NEAR(compactCue(a, bits).rawSimilarity(compactCue(b, bits)), dot, 40.0 / (1 << bits));
}

TEST(CompactCue, NothingIsLikeNothing) {
  for (const size_t count : {0, 5}) {
    const kvc_CompactCue cue = compactCue(std::vector<float>(count, 0.0f), 6);
    EXPECT_EQ(cue.invNorm, 0);
    EXPECT_EQ(cue.rawSimilarity(cue), 0);
  }
}

// Every pair of widths, sizes around the blocks of the fast paths, and codes that `set` never
// makes.
TEST(CompactProduct, IsTheSameAsCodeByCode) {
  atEveryVectorLevel([] {
    std::mt19937 random(2);
    for (int32_t p = 2; p <= 16; ++p)
      for (int32_t q = 2; q <= 16; ++q)
        for (const int32_t size : {0, 1, 4, 63, 64, 131, 256, 5000}) {
          std::vector<uint32_t> a(size_t(size * p / 32 + 1)), b(size_t(size * q / 32 + 1));
          for (uint32_t& word : a) word = uint32_t(random());
          for (uint32_t& word : b) word = uint32_t(random());
          const auto x = codesOf(a, size, p), y = codesOf(b, size, q);
          const int64_t plain = kvc_packedProductPlain(x, y);
          ASSERT_EQ(kvc_packedProduct(x, y), plain) << p << " and " << q << " bits, " << size;
          ASSERT_EQ(kvc_PackedProbe(x).product(y), plain) << p << " and " << q << " bits, " << size;
        }
  });
}

TEST(CompactProduct, DoesNotOverflow) {
  atEveryVectorLevel([] {
    const int32_t size = 1 << 20;
    for (const int32_t bits : {4, 6, 8, 16}) {
      // The lowest code everywhere: its product is the largest.
      std::vector<uint32_t> words(size_t(size) * size_t(bits) / 32);
      for (int64_t bit = bits - 1; bit < int64_t(size) * bits; bit += bits)
        words[size_t(bit / 32)] |= 1u << (bit % 32);
      const auto codes = codesOf(words, size, bits);
      EXPECT_EQ(kvc_packedProduct(codes, codes), int64_t(size) << 18) << bits;
      EXPECT_EQ(kvc_PackedProbe(codes).product(codes), int64_t(size) << 18) << bits;
    }
  });
}

TEST(CompactCue, ReadsItsTemplate) {
  kvc_CompactCue cue = compactCue({0.5f, -0.25f, 0.125f, 1, -1, 0, 0.75f}, 6, 42);
  cue.fermiCenter = -1.5f;
  cue.fermiFactor = 12.25f;
  const Template form = templateOf(cue);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  EXPECT_EQ(form.size(), 7u * 6 / 32 + 11);

  kvc_CompactCue back;
  EXPECT_EQ(back.memRead(form.data(), int32_t(form.size()) + 5), int32_t(form.size()));
  EXPECT_EQ(back.format, 42);
  EXPECT_EQ(back.fermiCenter, -1.5f);
  EXPECT_EQ(back.fermiFactor, 12.25f);
  EXPECT_NEAR(back.invNorm, cue.invNorm, 1e-9);
  EXPECT_EQ(templateOf(back), form);
  EXPECT_NEAR(back.similarity(cue), cue.similarity(cue), 1e-5);
}

TEST(CompactCue, HeaderValuesSaturate) {
  kvc_CompactCue cue;  // inv norm 1 doesn't fit by one
  cue.fermiCenter = 1e9f;
  cue.fermiFactor = -1e9f;
  kvc_CompactCue back;
  const Template form = templateOf(cue);
  back.memRead(form.data(), int32_t(form.size()));
  EXPECT_EQ(back.invNorm, 1);
  EXPECT_EQ(back.fermiCenter, 32768);
  EXPECT_EQ(back.fermiFactor, -32768);
}

TEST(CompactCue, RefusesWrongTemplates) {
  const Template good = templateOf(compactCue({1, 2, 3, 4, 5, 6, 7, 8}, 8));
  const struct {
    const char* what;
    size_t word;
    uint32_t value;
  } cases[] = {{"longer than given", 0, 400},
               {"no words", 0, 0},
               {"another class", 1, 0x15007},
               {"word 2", 2, 1},
               {"too many codes", 7, 200},
               {"negative size", 7, ~0u},
               {"one bit", 8, 1},
               {"17 bits", 8, 17}};
  for (const auto& [what, word, value] : cases) {
    Template form = good;
    form[word] = value;
    form[9] = 0;
    kvc_sealTemplate(form.data(), int32_t(form.size()), 9);
    kvc_CompactCue cue;
    EXPECT_FATAL(cue.memRead(form.data(), int32_t(form.size()))) << what;
  }
  kvc_CompactCue cue = compactCue({1, 2}, 8);
  uint32_t buffer[20];
  EXPECT_FATAL(cue.memWrite(buffer, cue.memSize() - 1));
  kvc_CompactCue hollow = cue;
  hollow.size = 100000000;
  EXPECT_FATAL(hollow.memSize());
  EXPECT_FATAL(cue.similarity(compactCue({1, 2}, 8, 1)));
  EXPECT_FATAL(cue.similarity(compactCue({1, 2, 3}, 8)));
}

TEST(CompactCueRelator, ScoresAreTheSameEverywhere) {
  atEveryVectorLevel([] {
    std::mt19937 random(6);
    const kvc_CompactCueRelator relator;
    std::vector<float> scores;
    for (const int32_t bits : {4, 6, 8, 12, 16}) {
      std::vector<Template> forms;
      for (int32_t i = 0; i < 8; ++i) {
        std::vector<float> values = randomValues(random, 100);
        for (float& value : values) value = (value + 0.3f) * 0.1f;
        forms.push_back(templateOf(compactCue(values, bits)));
      }
      for (const Template& a : forms)
        for (const Template& b : forms) scores.push_back(relateMem(relator, a, b));
    }
    expectBits("compact template scores", scores.data(), int64_t(scores.size()));
  });
}

TEST(CompactCueRelator, MapsTheSimilarity) {
  const float quarter = 0.5f;  // (0.5, 0.5, 0.5, 0.5) has unit length
  const kvc_CompactCue a = compactCue(std::vector<float>(4, quarter), 16);
  const kvc_CompactCue opposite = compactCue(std::vector<float>(4, -3 * quarter), 16);
  const struct {
    const char* map;
    float center;
    const kvc_CompactCue& other;
    float score;
  } cases[] = {{"kvc_SM_RAW_SIM", 0, a, 1},
               {"kvc_SM_RAW_SIM", 0, opposite, 0},
               {"kvc_SM_STD_FERMI_SIM", 1, a, 0.5f},
               {"kvc_SM_SOFT_FERMI_SIM", 1, a, 0.55f}};
  for (const auto& [map, center, other, score] : cases) {
    kvc_CompactCueRelator relator;
    relator.readFromString(("kvc_CompactCueRelator 1.00\nsim map = " + std::string(map)).c_str());
    kvc_CompactCue x = a, y = other;
    x.fermiCenter = y.fermiCenter = center;
    EXPECT_NEAR(relator.relate(x, y), score, 1e-3) << map;
    EXPECT_NEAR(relateMem(relator, templateOf(x), templateOf(y)), score, 1e-3) << map;
  }
}

}  // namespace
