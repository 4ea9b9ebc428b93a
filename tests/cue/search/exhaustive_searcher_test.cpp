/*
 * Checks that the exhaustive search lists the best cues of a gallery in falling order of score,
 * and the earlier one first among equals. Each cue of the gallery points at a float, and the
 * relator's function returns just that float, so a test chooses the scores freely. The result is
 * compared with lists written by hand and, for large galleries, with a stable sort.
 */
#include "cue/search/exhaustive_searcher.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>
#include <random>

#include "cue/score_table.h"
#include "kernel/basic/float_arr.h"
#include "support/expect_fatal.h"

namespace {

// The application's function finds its scores in the "templates" themselves.
float ownScore(void*, const void*, const void* b) { return *static_cast<const float*>(b); }

struct Gallery {
  // The cues hold the addresses of the floats in this vector, so it must outlive the gallery and
  // not be resized.
  explicit Gallery(const std::vector<float>& scores) {
    for (const float& score : scores)
      cues.appendEmpty().object = krt_new<kvc_ExtCue>(reinterpret_cast<const uint32_t*>(&score));
    kvc_ExtRelator relator;
    relator.function = ownScore;
    EXPECT_EQ(searcher.assign(cues, relator), int(scores.size()));
  }
  kbs_ObjectArr cues;
  qcs_Exhaustive searcher;
  kbs_IntArr indices;
  kbs_FloatArr scores;

  // The probe can be empty, because ownScore() looks at the gallery's side alone.
  int search(int n) { return searcher.search(kvc_ExtCue(), n, indices, scores); }
};

TEST(ExhaustiveSearcher, ListsTheBestFirst) {
  const struct {
    std::vector<float> gallery;
    int n;
    std::vector<int> indices;
    std::vector<float> scores;
  } cases[] = {
      {{0.3f, 0.9f, 0.5f, 0.9f}, 2, {1, 3}, {0.9f, 0.9f}},
      {{0.3f, 0.9f, 0.5f, 0.9f}, 10, {1, 3, 2, 0}, {0.9f, 0.9f, 0.5f, 0.3f}},
      {{0.5f, 0.5f, 0.5f}, 2, {0, 1}, {0.5f, 0.5f}},
      {{0.5f}, 0, {}, {}},
      {{0.5f}, -3, {}, {}},
      {{}, 5, {}, {}},
      {{-FLT_MAX, NAN, -FLT_MAX}, 2, {0, 0}, {-FLT_MAX, -FLT_MAX}},
      {{NAN, 0.1f, -INFINITY, INFINITY}, 3, {3, 1, 0}, {INFINITY, 0.1f, -FLT_MAX}},
  };
  // The list has n places but no more than the gallery has cues, and none for a negative n. A
  // score that is NaN or not above -FLT_MAX is not listed: its place shows index 0 and -FLT_MAX,
  // which is why index 0 comes twice in one case.
  for (const auto& c : cases) {
    Gallery gallery(c.gallery);
    EXPECT_EQ(gallery.search(c.n), int(c.indices.size()));
    EXPECT_EQ(valuesOf(gallery.indices), c.indices);
    EXPECT_EQ(valuesOf(gallery.scores), c.scores);
  }
  kbs_IntArr indices;
  kbs_FloatArr scores;
  // Searching before assign() is fatal.
  EXPECT_FATAL(qcs_Exhaustive().search(kvc_ExtCue(), 1, indices, scores));
}

TEST(ExhaustiveSearcher, KeepsTheOrderOfEqualScoresInLargeGalleries) {
  std::mt19937 random(5);
  for (const int n : {1, 10, 100, 300, 1000, 5000}) {
    // With a rising drift later cues keep pushing earlier ones off the list; with a falling one
    // the list is settled early.
    const float drift = n == 10                 ? 0.01f
                        : n == 100 || n == 1000 ? -0.01f
                                                : 0;  // the best come late, or early
    std::vector<float> own(5000);
    // Whole numbers, with the drift rounded down too, give many equal scores among the 5000 cues.
    for (size_t i = 0; i < own.size(); ++i)
      own[i] = float(random() % 100) + std::floor(drift * float(i));
    Gallery gallery(own);
    ASSERT_EQ(gallery.search(n), n);
    std::vector<int> order(own.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = int(i);
    // The stable sort leaves equal scores in the order of their indices, which is the order the
    // search has to give.
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return own[size_t(a)] > own[size_t(b)]; });
    order.resize(size_t(n));
    EXPECT_EQ(valuesOf(gallery.indices), order);
  }
}

}  // namespace
