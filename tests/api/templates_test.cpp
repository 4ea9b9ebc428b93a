// The relator and the search engine, with the model files of the examples.
#include <gtest/gtest.h>
#include <idrel/face.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <limits>
#include <random>

#include "cue/make_cues.h"
#include "cue/relate_mem.h"
#include "support/children.h"
#include "support/expect_fatal.h"
#include "support/model_text.h"
#include "support/stream_forms.h"
#include "support/test_files.h"
#include "support/vector_levels.h"

namespace {

// Three pictures of one person and two of another.
struct Gallery {
  // The pointers lead into the words of templates, so the gallery has to outlive whatever uses
  // them.
  std::vector<Template> templates;
  std::vector<const void*> pointers;

  Gallery() {
    // Indices 0, 1 and 3 point mainly along the first axis, 2 and 4 along the second. The labels
    // and best hits expected further down rest on this order.
    for (const auto& features :
         {std::vector<float>{1, 0, 0.1f}, {1, 0.1f, 0}, {0, 1, 0}, {1, 0, 0}, {0.1f, 1, 0}}) {
      kvc_CompactCue cue = compactCue(features, 12);
      cue.fermiCenter = 0.5f;
      cue.fermiFactor = 5;
      templates.push_back(templateOf(cue));
    }
    for (const Template& words : templates) pointers.push_back(words.data());
  }
  unsigned size() const { return unsigned(pointers.size()); }
  const void* operator[](size_t i) const { return pointers[i]; }
};

std::string modelFile(const char* name) { return testPath("data/models/") + name; }

struct LoadedRelator : qmx_Relator {
  LoadedRelator() { read(modelFile("compare_faces.txt").c_str()); }
};

TEST(Relator, ComparesOneTemplateWithAnotherOrAGallery) {
  const Gallery gallery;
  const LoadedRelator loaded;
  // A relator that has read no model can still compare templates, and has to put these pairs on
  // the same side of 0.7 as the loaded one.
  const qmx_Relator plain;
  for (const qmx_Relator* relator : {&plain, static_cast<const qmx_Relator*>(&loaded)}) {
    EXPECT_GT(relator->compare(gallery[0], gallery[1]), 0.7f);
    EXPECT_LT(relator->compare(gallery[0], gallery[2]), 0.7f);
  }
  qmx_Relator relator;
  relator.assignGallery(gallery.pointers.data(), gallery.size());
  // A range is cut at the end of the five templates: {2, 10} gives scores for 2, 3 and 4, while
  // {5, 1} starts behind the last and gives none. Entries of the score array beyond the returned
  // number keep their -1.
  const struct {
    unsigned first, count, compared;
  } cases[] = {{0, 5, 5}, {2, 10, 3}, {4, 1, 1}, {5, 1, 0}, {9, 9, 0}, {1, 0, 0}};
  for (const auto& c : cases) {
    std::vector<float> scores(10, -1);
    EXPECT_EQ(relator.compareToGallery(gallery[1], scores.data(), c.first, c.count), c.compared);
    for (unsigned k = 0; k < 10; ++k)
      EXPECT_EQ(scores[k], k < c.compared ? relator.compare(gallery[1], gallery[c.first + k]) : -1);
  }
  // The copy has the gallery as well: it scores template 4 without an assignGallery of its own.
  const qmx_Relator copy = relator;
  float score;
  EXPECT_EQ(copy.compareToGallery(gallery[1], &score, 4, 1), 1u);
}

// More templates than are scored or prefetched at a time, of several widths and calibrations.
TEST(Relator, ScoresLargeGalleriesAsItScoresPairs) {
  constexpr unsigned count = 1100;
  std::mt19937 random(1);
  std::vector<Template> templates;
  for (unsigned i = 0; i < count; ++i) {
    std::vector<float> features(77);
    for (float& value : features) value = float(random() % 201) - 100;
    // The indices 4, 9, 14 and so on get 6 instead of 8, which makes 220 of the 1100. Both kinds
    // thus lie mixed in the gallery, and a run of neighbours never has one kind for long.
    kvc_CompactCue cue = compactCue(features, i % 5 == 4 ? 6 : 8);
    // The centre repeats after 7 templates and the factor, from 5 to 95, after 11, so 77
    // combinations occur before the pattern starts again.
    cue.fermiCenter = float(i % 7) * 0.05f;
    cue.fermiFactor = float(5 + i % 11 * 9);
    templates.push_back(templateOf(cue));
  }
  std::vector<const void*> gallery;
  for (const Template& words : templates) gallery.push_back(words.data());

  qmx_Relator plain;
  LoadedRelator loaded;
  qmx_SearchEngine engine;
  engine.read(modelFile("search_faces.txt").c_str());
  // The engine is filled once, before the vector level changes, so what it stores here has to
  // serve the searches at each level.
  engine.assign(gallery.data(), count, loaded);
  std::vector<float> scores(count);
  std::vector<int> ids(count);
  atEveryVectorLevel([&] {
    // Template 0 is of the kind made with 8 and template 4 of the kind made with 6, so both kinds
    // also serve as the probe.
    for (const void* probe : {gallery[0], gallery[4]}) {
      for (qmx_Relator* relator : {&plain, static_cast<qmx_Relator*>(&loaded)}) {
        relator->assignGallery(gallery.data(), count);
        // The scores are compared for exact equality below, so scoring in bulk may not round
        // differently from scoring a pair, whatever the vector level.
        relator->compareToGallery(probe, scores.data(), 0, count);
        for (unsigned i = 0; i < count; ++i)
          ASSERT_EQ(scores[i], relator->compare(probe, gallery[i])) << i;
      }
      // Asking for as many hits as there are templates brings all of them back in order of rank.
      // The ids lead from a rank to its template, whose pair score has to be the same.
      ASSERT_EQ(engine.search(probe, count, ids.data(), scores.data()), int(count));
      for (unsigned i = 0; i < count; ++i)
        ASSERT_EQ(scores[i], loaded.compare(probe, gallery[size_t(ids[i])])) << i;
    }
  });

  // Two features instead of 77 make a template that is valid by itself but does not fit the
  // others.
  const Template shorter = templateOf(compactCue({1, 0}, 8));
  for (const void* wrong :
       {static_cast<const void*>(shorter.data()), static_cast<const void*>(nullptr)}) {
    // The gallery is not assigned again after this change. The relator looks at the caller's array
    // of pointers when it compares, so that array has to stay in place as long as the gallery is
    // used. Position 700 lies well inside the list, so checking the first templates alone would
    // not be enough.
    gallery[700] = wrong;
    EXPECT_FATAL(loaded.compareToGallery(gallery[0], scores.data(), 0, count));
  }
}

TEST(Relator, CopiesHaveARelatorOfTheirOwn) {
  qmx_Relator relator = LoadedRelator();
  // The check is switched off before the copy is made, because the copy has to take over this
  // setting along with the model.
  relator.consistencyCheck(false);
  qmx_Relator copy = relator;
  ASSERT_NE(copy.internalRelatorPtr(), nullptr);
  EXPECT_NE(copy.internalRelatorPtr(), relator.internalRelatorPtr());
  // Assigning a fresh relator takes the model away and turns the check on again, which is why the
  // damaged template is fatal for this one below.
  relator = qmx_Relator();
  EXPECT_EQ(relator.internalRelatorPtr(), nullptr);
  Template damaged = Gallery().templates[0];
  // One flipped bit in the last word is enough for the consistency check to refuse the template,
  // yet it leaves the similarity above 0.7.
  damaged.back() ^= 1;
  EXPECT_GT(copy.compare(damaged.data(), damaged.data()), 0.7f);
  EXPECT_FATAL(relator.compare(damaged.data(), damaged.data()));
}

// Runs with both label types of the interface, int and long, which have to give the same groups.
template <class Label>
void expectGroups() {
  const Gallery gallery;
  const LoadedRelator relator;
  const void* const* templates = gallery.pointers.data();
  std::vector<Label> labels(5, -1);
  EXPECT_EQ(relator.createClusters(templates, labels.data(), 5, 0.7f, 0, nullptr, nullptr), 2);
  EXPECT_EQ(labels, std::vector<Label>({0, 0, 1, 0, 1}));
  labels.assign(5, -1);
  EXPECT_EQ(relator.createClusters(templates, labels.data(), 5, 0.7f, 2, nullptr, nullptr), 3);
  // Labels from 0 up are given and stay, while negative ones are open. Templates 1 and 3 are like
  // template 0 and take its 3; the two templates with 6 keep theirs.
  labels = {3, -1, 6, -1, 6};
  EXPECT_EQ(relator.assignClusters(templates, labels.data(), 5, 0.7f, nullptr, nullptr), 2);
  EXPECT_EQ(labels, std::vector<Label>({3, 3, 6, 3, 6}));

  // The third template is like neither of the others.
  constexpr Label lowest = std::numeric_limits<Label>::min();
  // Whatever negative number marks an open label, a template that finds no group keeps that very
  // number; it is not replaced by -1. The lowest value of the type shows this at the edge of the
  // range.
  labels = {lowest, lowest, lowest};
  EXPECT_EQ(relator.createClusters(templates, labels.data(), 3, 0.7f, 0, nullptr, nullptr), 1);
  EXPECT_EQ(labels, std::vector<Label>({0, 0, lowest}));
  // The largest label of 32 bits is still accepted and handed on to the similar template.
  labels = {INT32_MAX, lowest, lowest};
  EXPECT_EQ(relator.assignClusters(templates, labels.data(), 3, 0.7f, nullptr, nullptr), 1);
  EXPECT_EQ(labels, std::vector<Label>({INT32_MAX, INT32_MAX, lowest}));
}

TEST(Relator, GroupsTemplates) {
  expectGroups<int>();
  expectGroups<long>();
}

TEST(Relator, RefusesTooLargeALabelBeforeItChangesAny) {
  // The label of 3000000000 below needs a long that is wider than 32 bits.
  if (sizeof(long) == sizeof(int32_t)) GTEST_SKIP() << "A long has 32 bits here.";
  const Gallery gallery;
  const LoadedRelator relator;
  const void* const* templates = gallery.pointers.data();
  // The label that does not fit comes last, so a routine that converted and wrote labels one after
  // another would have changed the first two before it noticed.
  const std::vector<long> before = {-5, -1, long(3000000000)};
  std::vector<long> labels = before;
  const std::function<void()> calls[] = {
      [&] { relator.createClusters(templates, labels.data(), 3, 0.7f, 0, nullptr, nullptr); },
      [&] { relator.assignClusters(templates, labels.data(), 3, 0.7f, nullptr, nullptr); },
  };
  // EXPECT_EXIT runs its statement in a child process, whose changes never reach this one, so the
  // labels have to be compared there. The child exits with 0 when the call failed and the labels
  // are still as before.
  for (const auto& call : calls)
    EXPECT_EXIT(std::_Exit(!survives(call) && labels == before ? 0 : 1), testing::ExitedWithCode(0),
                "fatal error");
}

TEST(Relator, GroupsByAFunctionOfTheApplication) {
  LoadedRelator relator;
  // The pointers lead to plain words and not to templates, so the check of templates has to be
  // off.
  relator.consistencyCheck(false);
  const char* const words[] = {"apple", "bread", "apricot", "butter"};
  int calls = 0;
  // The lambda captures nothing and so converts to a function pointer. Its state, the counter,
  // comes in through the user pointer that is the last argument of createClusters.
  const auto sameLetter = [](void* user, const void* a, const void* b) {
    ++*static_cast<int*>(user);
    return *static_cast<const char*>(a) == *static_cast<const char*>(b) ? 0.7f : 0.0f;
  };
  int labels[] = {-1, -1, -1, -1};
  EXPECT_EQ(relator.createClusters(reinterpret_cast<const void* const*>(words), labels, 4, 0.5f, 0,
                                   sameLetter, &calls),
            2);
  EXPECT_EQ(labels[0], labels[2]);
  EXPECT_EQ(labels[1], labels[3]);
  // Four words make 4 * 3 / 2 = 6 pairs, and the function is called once for each.
  EXPECT_EQ(calls, 6);
}

TEST(Relator, PicksRepresentativesAndComparesGroups) {
  const Gallery gallery;
  const LoadedRelator relator;
  const void* const* templates = gallery.pointers.data();
  // The array has one place more than there are templates, so that a write behind the fifth index
  // would show.
  int indices[6] = {-1, -1, -1, -1, -1, -1};
  EXPECT_EQ(relator.createClusterSubSet(templates, 5, 2, indices), 2);
  EXPECT_EQ(indices[2], -1);
  // More representatives than templates are wanted, so all five are taken and the sixth place
  // stays -1.
  EXPECT_EQ(relator.createClusterSubSet(templates, 5, 9, indices), 5);
  EXPECT_EQ(indices[4], 4);
  EXPECT_EQ(indices[5], -1);
  // With none wanted the index array is not touched and may be null.
  EXPECT_EQ(relator.createClusterSubSet(templates, 5, 0, nullptr), 0);

  const void* one[] = {gallery[0], gallery[1]};
  const void* other[] = {gallery[2], gallery[4]};
  // A group compared with itself has to score higher than with the other person's group.
  EXPECT_GT(relator.compareClusters(one, 2, one, 2), relator.compareClusters(one, 2, other, 2));
  EXPECT_GT(relator.compareToCluster(gallery[3], one, 2),
            relator.compareToCluster(gallery[3], other, 2));
}

TEST(Relator, RefusesDamageAndOtherModels) {
  const Gallery gallery;
  Template damaged = gallery.templates[1];
  // The flipped bit makes the second template fail the check, which is on by default. Each call
  // below that gets this array has to look at both templates, not just at the first.
  damaged.back() ^= 1;
  const void* templates[] = {gallery[0], damaged.data()};
  const void* missing[] = {gallery[0], nullptr};
  int labels[] = {-1, -1};
  LoadedRelator relator;
  EXPECT_FATAL(relator.compare(gallery[0], damaged.data()));
  EXPECT_FATAL(relator.compare(nullptr, gallery[0]));
  EXPECT_FATAL(relator.assignGallery(templates, 2));
  EXPECT_FATAL(relator.assignGallery(missing, 2));
  EXPECT_FATAL(relator.assignGallery(nullptr, 2));
  EXPECT_FATAL(relator.createClusters(templates, labels, 2, -1, 0, nullptr, nullptr));
  EXPECT_FATAL(relator.compareToCluster(gallery[0], templates, 2));
  EXPECT_FATAL(relator.compareClusters(gallery.pointers.data(), 2, templates, 2));
  // Grouping needs a model, unlike comparing two templates, which works without one.
  EXPECT_FATAL(
      qmx_Relator().createClusters(gallery.pointers.data(), labels, 2, -1, 0, nullptr, nullptr));
  // The first text is a null object and the second an object of another class; the last two name
  // fitting classes but end before their fields are complete.
  for (const std::string text : {"NULL", "kbs_IntObj 5", "qfr_SowGrowClusterRelator 1.00",
                                 "kvc_CompactCueRelator 1.00 sim map ="})
    EXPECT_FATAL(relator.read(text.data(), unsigned(text.size()))) << text;
}

TEST(SearchEngine, FindsTheBestOfAGallery) {
  const Gallery gallery;
  qmx_SearchEngine engine;
  engine.read(modelFile("search_faces.txt").c_str());
  {
    // The engine keeps what it needs of both.
    const LoadedRelator relator;
    // The array of pointers and the relator end with this block, but the templates belong to the
    // gallery and live on. The search below therefore shows nothing about templates that are
    // freed.
    const std::vector<const void*> pointers = gallery.pointers;
    engine.assign(pointers.data(), 3, relator);
  }
  int ids[5];
  float scores[5];
  // Five hits are asked of a gallery of three. The places left over are filled with the id -1 and
  // the score 0, so old values in the arrays cannot pass for hits.
  ASSERT_EQ(engine.search(gallery[4], 5, ids, scores), 3);
  EXPECT_EQ(ids[0], 2);
  EXPECT_EQ(scores[0], LoadedRelator().compare(gallery[4], gallery[2]));
  EXPECT_GE(scores[0], scores[1]);
  EXPECT_EQ(ids[3], -1);
  EXPECT_EQ(scores[4], 0);
  // With nothing to return the arrays may be null; a count of 1 with null arrays is fatal.
  EXPECT_EQ(engine.search(gallery[4], 0, nullptr, nullptr), 0);
  EXPECT_EQ(engine.search(gallery[4], -3, nullptr, nullptr), 0);

  float progress = 0;
  // No clustering work is left to do, so the step returns 0 and reports full progress at once.
  EXPECT_EQ(engine.clusterStep(&progress), 0);
  EXPECT_EQ(progress, 1);
  // The process id keeps test programs that run at the same time from sharing the file.
  const std::string file = testing::TempDir() + "cluster_data_" + std::to_string(::getpid());
  // The old content shows that saving empties an existing file and does not just leave it alone.
  // The empty file has to be loadable again.
  writeFile(file, "old");
  engine.saveClusterData(file.c_str());
  EXPECT_EQ(readFile(file), "");
  engine.loadClusterData(file.c_str());
  std::filesystem::remove(file);

  // A copy takes the model but not the gallery, so it can search only after an assign of its own.
  qmx_SearchEngine copy = engine;
  EXPECT_FATAL(copy.search(gallery[4], 5, ids, scores));
  // The temporary relator is gone after this statement, and the search that follows works without
  // it.
  copy.assign(gallery.pointers.data(), 5, LoadedRelator());
  EXPECT_EQ(copy.search(gallery[4], 1, ids, scores), 1);
  EXPECT_EQ(ids[0], 4);

  // Both forms of the model can come from memory. Half of one is fatal.
  const std::string text = readFile(modelFile("search_faces.txt"));
  for (const std::string& model : {text, written(objectFrom(text), ksm_BINARY)}) {
    qmx_SearchEngine fromMemory;
    EXPECT_FATAL(fromMemory.read(model.data(), unsigned(model.size() / 2)));
    fromMemory.read(model.data(), unsigned(model.size()));
    // With four templates the probe itself is not in the gallery, so its best hit is 2, the other
    // picture of that person.
    fromMemory.assign(gallery.pointers.data(), 4, LoadedRelator());
    EXPECT_EQ(fromMemory.search(gallery[4], 1, ids, scores), 1);
    EXPECT_EQ(ids[0], 2);
  }
}

TEST(SearchEngine, RefusesDamageAndMissingParts) {
  const Gallery gallery;
  Template damaged = gallery.templates[1];
  damaged.back() ^= 1;
  const void* templates[] = {gallery[0], damaged.data()};
  LoadedRelator relator;
  // The engine does not take over this setting: below, it still refuses the damaged template both
  // in the gallery and as the probe.
  relator.consistencyCheck(false);
  int id;
  float score;
  qmx_SearchEngine engine;
  // The order of the calls is part of the test. An engine needs its model before assign and a
  // gallery before search, and each failure here is tried while that state is still missing.
  EXPECT_FATAL(engine.assign(templates, 1, relator));
  EXPECT_FATAL(engine.clusterStep(&score));
  EXPECT_FATAL(engine.read(modelFile("compare_faces.txt").c_str()));
  engine.read(modelFile("search_faces.txt").c_str());
  EXPECT_FATAL(engine.search(gallery[0], 1, &id, &score));
  EXPECT_FATAL(engine.assign(templates, 2, relator));
  EXPECT_FATAL(engine.assign(templates, 1, qmx_Relator()));
  EXPECT_FATAL(engine.loadClusterData("/nowhere/data"));
  // This assign has to succeed, so that the searches below fail for their own arguments and not
  // for want of a gallery.
  engine.assign(templates, 1, relator);
  EXPECT_FATAL(engine.search(damaged.data(), 1, &id, &score));
  EXPECT_FATAL(engine.search(gallery[0], 1, nullptr, nullptr));
}

}  // namespace
