/*
 * Exercises the cue classes from single vectors up to nested arrays, their binary templates, and
 * the relators and searcher that work on them. Helpers build small cues whose dot products can be
 * worked out by hand, so expected scores are written as a logistic of a known number. The same
 * scores are then asked for through cue objects, through relators and straight from template
 * words, and should agree up to the loss of packing. Wrong classes, formats, null pointers and
 * malformed templates have to end in a fatal error.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "cue/cue_arr.h"
#include "cue/external_cue.h"
#include "cue/id_cue.h"
#include "cue/logistic.h"
#include "cue/make_cues.h"
#include "cue/object_cue.h"
#include "cue/relate_mem.h"
#include "cue/search/searcher.h"
#include "cue/template_form.h"
#include "cue/trafo.h"
#include "kernel/basic/string.h"
#include "support/expect_fatal.h"
#include "tensor/float2d_vec_arr.h"

namespace {

kvc_CueArr cueArr(const std::vector<kbs_ObjectRef>& cues) {
  kvc_CueArr arr;
  for (const kbs_ObjectRef& cue : cues) arr.elements.appendEmpty() = cue;
  return arr;
}

// Scores exactly as it is told.
kvc_CompactCue scoring(float center) {
  // The vector is the same for each caller, so two such cues differ in their centre alone, and a
  // lower centre gives the higher score.
  kvc_CompactCue cue = compactCue({1, 0}, 8);
  cue.fermiCenter = center;
  return cue;
}

TEST(Cue, IsCreatedByClass) {
  const auto cue = kvc_Cue::create(kvc_FloatCue::descriptor());
  EXPECT_TRUE(cue->isKindOf(kvc_FloatCue::descriptor()));
  EXPECT_EQ(cue->count, 1u);
  EXPECT_FALSE(cue->newTrafo(kvc_PYRAMID_TRAFO));
  // A relator is a class of its own and no cue, so its descriptor is refused.
  EXPECT_FATAL(kvc_Cue::create(kvc_Relator::descriptor()));
  EXPECT_FATAL(kvc_ObjectCue().similarity(*cue));
}

TEST(FloatCue, ComparesOverTheShorterVector) {
  // Row one: 0.5 * 0.5 + 0.5 * 0.25 = 0.375, times the factor 20. The last row is cut to (0, 0),
  // which cannot be brought back to length 1 and scores 0, while the uncut zero vectors of row two
  // score logistic(0) = 0.5.
  const struct {
    std::vector<float> a, b;
    float score;
  } cases[] = {
      {{0.5f, 0.5f}, {0.5f, 0.25f}, kvc_logistic(20 * 0.375f)},
      {{0, 0}, {0, 0}, 0.5f},
      {{0.1f}, {3, 4, 5}, kvc_logistic(20 * 0.1f)},  // the longer one becomes (1)
      {{}, {1, 2}, 0},
      {{1, 1}, {0, 0, 1}, 0},
  };
  for (const auto& [a, b, score] : cases) {
    EXPECT_NEAR(floatCue(a).similarity(floatCue(b)), score, 1e-6);
    EXPECT_NEAR(floatCue(b).similarity(floatCue(a)), score, 1e-6);
  }
  kbs_FloatArr products;
  // Raw products without normalising, one for each common dimension: 1 * 4 and 2 * 5.
  floatCue({1, 2, 3}).similarityVector(floatCue({4, 5}), products);
  ASSERT_EQ(products.size(), 2);
  EXPECT_EQ(products[1], 10);
  EXPECT_FATAL(floatCue({1}, 1).similarity(floatCue({1}, 2)));
}

TEST(FloatCue, ReadsOldForms) {
  kvc_FloatCue cue;
  // Values set beforehand show what a form leaves alone: 1.00 carries no format, 1.01 brings one
  // but no factor.
  cue.format = 3;
  cue.fermiFactor = 5;
  cue.readFromString("kvc_FloatCue 1.00\nvec = kts_FloatVec size = 2 ( 1, 2 )\n");
  EXPECT_EQ(cue.vec.size(), 2);
  EXPECT_EQ(cue.format, 3);
  cue.readFromString("kvc_FloatCue 1.01\nvec = kts_FloatVec size = 1 ( 1 )\nformat id = 8\n");
  EXPECT_EQ(cue.format, 8);
  EXPECT_EQ(cue.fermiFactor, 5);
}

TEST(IdCue, TakesAnyCueAndKeepsItsId) {
  kvc_IdCue cue;
  cue.id = 77;
  // A cue of another class goes inside and leaves the id as it was; copying an IdCue below takes
  // over the id too, with an inner object of its own.
  cue.copy(compactCue({1, 2}, 8, 5));
  EXPECT_EQ(cue.id, 77);
  EXPECT_EQ(cue.formatId(), 5);
  EXPECT_EQ(cue.similarity(compactCue({1, 2}, 8, 5)), 0.99999f);
  kvc_IdCue other;
  other.copy(cue);
  EXPECT_EQ(other.id, 77);
  EXPECT_NE(other.cue.object, cue.cue.object);
  EXPECT_FATAL(cue.copy(kvc_Relator()));
  EXPECT_FATAL(kvc_IdCue().formatId());
}

TEST(CueArr, AveragesOverTheCommonPart) {
  // The dot products are 0.02 for one with two, 0.04 for two with two and 0.01 for one with one.
  // The first three pairs meet in that order, and the last two cues of five count for nothing.
  const kbs_ObjectRef one{floatCue({0.1f})}, two{floatCue({0.2f})};
  const kvc_CueArr three = cueArr({one, two, one}), five = cueArr({two, two, one, one, two});
  const auto score = [](float dot) { return kvc_logistic(20 * dot); };
  EXPECT_NEAR(three.similarity(five), (score(0.02f) + score(0.04f) + score(0.01f)) / 3, 1e-6);
  // A single cue is compared with each element, and the mean is taken.
  EXPECT_NEAR(three.similarity(floatCue({0.1f})), (2 * score(0.01f) + score(0.02f)) / 3, 1e-6);
  EXPECT_EQ(kvc_CueArr().similarity(five), 0);
  EXPECT_FALSE(kvc_CueArr().newTrafo(kvc_PYRAMID_TRAFO));

  kbs_FloatArr scores;
  kvc_CueCollectionRelator().relate(floatCue({0.2f}), three, scores);
  ASSERT_EQ(scores.size(), 3);
  EXPECT_NEAR(scores[1], score(0.04f), 1e-6);
  kvc_ArrRelator().relateArr(floatCue({0.2f}), three.elements, scores);
  EXPECT_NEAR(scores[1], score(0.04f), 1e-6);
}

TEST(CueArr, TemplateContainsThoseOfItsCues) {
  // Four words: the length of 16 bytes, the class word, the number of elements, and the complement
  // of the sum of the words before.
  EXPECT_EQ(templateOf(kvc_CueArr()), (Template{16, 0x15007, 0, ~(16u + 0x15007)}));

  const kvc_CueArr inner = cueArr({kbs_ObjectRef(compactCue({1, 2, 3}, 8))});
  // Three kinds of element, one of them an array itself, so that reading back has to choose the
  // class for each and descend.
  const kvc_CueArr arr = cueArr({kbs_ObjectRef(compactCue({4, 5}, 6)), kbs_ObjectRef(inner),
                                 kbs_ObjectRef(quantisedCue({1, 2, 3}))});
  const Template form = templateOf(arr);
  EXPECT_TRUE(kvc_checkTemplate(form.data()));
  kvc_CueArr back;
  EXPECT_EQ(back.memRead(form.data(), int32_t(form.size())), int32_t(form.size()));
  ASSERT_EQ(back.size(), 3);
  EXPECT_EQ(templateOf(back), form);
}

TEST(RelateMem, TakesTheBestOfAnArray) {
  // The centres order the scores: 0.9 for good lies below 1.2 for bad.
  const kvc_CompactCue probe = scoring(1), good = scoring(0.9f), bad = scoring(1.2f);
  const Template p = templateOf(probe);
  const float best = good.similarity(probe);
  ASSERT_GT(best, bad.similarity(probe));
  const kvc_CueArr pair = cueArr({kbs_ObjectRef(good), kbs_ObjectRef(bad)});
  // The better cue sits one level down and behind a worse one, so neither the first element nor
  // the top level alone gives the right answer.
  const kvc_CueArr nested = cueArr({kbs_ObjectRef(bad), kbs_ObjectRef(pair)});
  for (const kvc_CueArr& arr : {pair, nested}) {
    const Template a = templateOf(arr);
    EXPECT_NEAR(kvc_relateTemplates(a.data(), p.data()), best, 1e-3);
    EXPECT_NEAR(kvc_relateTemplates(p.data(), a.data()), best, 1e-3);
  }
  const Template empty = templateOf(kvc_CueArr()), quantised = templateOf(quantisedCue({1}));
  EXPECT_EQ(kvc_relateTemplates(p.data(), empty.data()), 0);
  // Quantised templates have no score of their own; they need a relator, as in the ExternalCue
  // test below.
  EXPECT_FATAL(kvc_relateTemplates(quantised.data(), quantised.data()));
  EXPECT_FATAL(kvc_relateTemplates(p.data(), nullptr));
}

// An element that claims no length would be compared for ever, one inside the other without end
// would exhaust the stack.
TEST(RelateMem, EndsOnCraftedArrays) {
  const Template probe = templateOf(compactCue({1, 2}, 8));
  // The 24 bytes are six words: a header of four that promises 0x7fffffff elements, then an
  // element whose length word is 0, which would not move the reader on.
  const Template endless = {24, 0x15007, 0x7fffffff, 0, 0, 0x15010};
  EXPECT_FATAL(kvc_relateTemplates(endless.data(), probe.data()));
  Template deep;
  const uint32_t depth = 200000;
  // Each header announces one element, the next header. The lengths shrink by 16 bytes from
  // 3200000 for the outermost to 16 for the innermost.
  for (uint32_t left = depth; left > 0; --left) deep.insert(deep.end(), {left * 16, 0x15007, 1, 0});
  // The count of the innermost array, which has nothing left to hold.
  deep[deep.size() - 2] = 0;
  EXPECT_FATAL(kvc_relateTemplates(deep.data(), probe.data()));
  EXPECT_FATAL(kvc_CueArr().memRead(deep.data(), int32_t(deep.size())));
}

TEST(ExternalCue, IsScoredByFunctionOrRelator) {
  // The external cues point into these two templates, which therefore have to outlive them.
  const Template t = templateOf(scoring(1)), quantised = templateOf(quantisedCue({0xffffffff}));
  const kvc_ExtCue a(t.data()), b(quantised.data());
  kvc_ExtRelator relator;
  // With neither function nor inner relator the templates are compared directly: dot product 1
  // less centre 1 gives logistic(0) = 0.5.
  EXPECT_NEAR(relator.relate(a, a), 0.5f, 1e-4);
  EXPECT_FALSE(relator.usesImageStamp());
  EXPECT_EQ(relator.imageStamp(b), 0u);

  qqc_Relator inner;
  // One word holds eight codes, hence eight weights.
  RelatorText{.weights = std::vector<float>(8, 1.0f)}.readInto(inner);
  relator.inner = &inner;
  EXPECT_EQ(relator.relate(b, b), 450);
  EXPECT_TRUE(relator.usesImageStamp());

  // The function goes before the inner relator, which is still set. An empty cue reaches it as a
  // null pointer, and its state comes through userData, which the copy takes along.
  relator.function = [](void* user, const void* x, const void* y) {
    return x == nullptr && y != nullptr ? *static_cast<float*>(user) : 0.0f;
  };
  float answer = 12;
  relator.userData = &answer;
  kvc_ExtRelator copy;
  copy.copy(relator);
  EXPECT_EQ(copy.relate(kvc_ExtCue(), b), 12);

  kvc_ExtCue target(t.data());
  target.copy(b);
  EXPECT_EQ(target.tmpl, t.data());
  EXPECT_FATAL(kvc_ExtCue().similarity(a));
}

class PlainSearcher : public kvc_Searcher {
 public:
  int32_t assign(const kbs_ObjectArr&, const kvc_Relator&) override { return 0; }
  int32_t search(const kvc_Cue&, int32_t, kbs_IntArr&, kbs_FloatArr&) override { return 0; }
};

TEST(Searcher, HasNothingToOrderByItself) {
  PlainSearcher searcher;
  EXPECT_EQ(searcher.clusterStep(nullptr), 0);
  float progress = 0;
  searcher.clusterStep(&progress);
  EXPECT_EQ(progress, 1);
  // The process id keeps test runs side by side from sharing the file.
  const std::string path = testing::TempDir() + "clusters_" + std::to_string(::getpid());
  searcher.saveClusterData(path.c_str(), 3);
  searcher.loadClusterData(path.c_str());
  std::filesystem::remove(path);
  EXPECT_FATAL(searcher.loadClusterData((path + "?").c_str()));
}

TEST(Searcher, NoticesThatItsDataCannotBeStored) {
  struct Ordered : PlainSearcher {
    // Something has to be written, or the full device would have nothing to refuse.
    void writeClusterData(ksm_OutStream& out) const override { out.writeI32(5); }
  };
  EXPECT_FATAL(Ordered().saveClusterData("/dev/full", 3));
}

}  // namespace
