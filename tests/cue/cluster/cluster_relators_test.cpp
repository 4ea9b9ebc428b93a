/*
 * Runs the cluster relators on score tables with chosen or random values, so that the result
 * depends on the table alone and can be recomputed. Reduction of pair scores is checked by
 * hand-made numbers and, for large clusters, by the sequence of pairs that the table recorded.
 * Sow-and-grow clustering is compared with PlainMatrixClustering, which repeats its searches from
 * scratch: both first assign to existing clusters and then create new ones on the labels that this
 * left. The last cases cover relators that wrap others and are set up from text.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "cue/cluster/sow_grow_cluster_relator.h"
#include "cue/cluster/std_cluster_relator.h"
#include "cue/front_relator.h"
#include "cue/make_cues.h"
#include "cue/scalar_map_relator.h"
#include "cue/score_table.h"
#include "kernel/basic/random.h"
#include "support/expect_fatal.h"
#include "tensor/scalar_map.h"

namespace {

TEST(StdClusterRelator, ReducesTheScoresOfAllPairs) {
  ScoreTable table(3);
  table.set(0, 1, 0.5f);
  table.set(0, 2, -0.1f);
  const kbs_ObjectArr all = numberCues(3);
  kbs_ObjectArr one, two;
  one.appendEmpty().object = all[0].object;
  two.appendEmpty().object = all[1].object;
  two.appendEmpty().object = all[2].object;
  // The two pair scores are 0.5 and -0.1: the mean is 0.2, and the root of the mean square is
  // sqrt((0.25 + 0.01) / 2). An unknown norm scores 0.
  const struct {
    qfr_SimNorm norm;
    float score;
  } cases[] = {{qfr_SIM_NORM_MAX, 0.5f},
               {qfr_SIM_NORM_AVG, 0.2f},
               {qfr_SIM_NORM_RMS, std::sqrt(0.13f)},
               {qfr_SimNorm(9), 0}};
  qfr_StdClusterRelator relator;
  for (const auto& c : cases) {
    relator.compareClustersNorm = c.norm;
    // The other norm is set to an unknown value, so a method that read the wrong one would return
    // 0. The swap below turns this around.
    relator.compareToClusterNorm = qfr_SimNorm(9);
    EXPECT_NEAR(relator.compareClusters(table, one, two), c.score, 1e-6);
    std::swap(relator.compareClustersNorm, relator.compareToClusterNorm);
    EXPECT_NEAR(relator.compareToCluster(table, all.elementAs<kvc_Cue>(0), two), c.score, 1e-6);
    EXPECT_EQ(relator.compareClusters(table, one, kbs_ObjectArr()), 0);
    EXPECT_EQ(relator.compareToCluster(table, all.elementAs<kvc_Cue>(0), kbs_ObjectArr()), 0);
  }
  for (const int32_t cap : {0, -2}) {
    relator.compareClustersPairsCap = cap;
    relator.compareClustersNorm = qfr_SIM_NORM_AVG;
    EXPECT_EQ(relator.compareClusters(table, one, two), 0);
  }
}

TEST(StdClusterRelator, SamplesLargeClusters) {
  const ScoreTable table(101);
  const kbs_ObjectArr cues = numberCues(101);
  kbs_ObjectArr ninetyNine, hundred;
  ninetyNine.assign(cues, kbs_SHARE);
  ninetyNine.setSize(99);
  hundred.assign(cues, kbs_SHARE);
  hundred.setSize(100);
  qfr_StdClusterRelator relator;
  relator.compareClusters(table, ninetyNine, cues);
  // 99 * 101 = 9999 pairs are all compared, row by row, so call 101 is the first of the second
  // row. 100 * 100 = 10000 pairs are drawn at random instead.
  ASSERT_EQ(table.calls.size(), 9999u);
  EXPECT_EQ(table.calls[101], std::pair(1, 0));

  table.calls.clear();
  relator.compareClusters(table, hundred, hundred);
  ASSERT_EQ(table.calls.size(), 10000u);
  // The generator's first two states pick the two members of the first pair: 100 * 16807 /
  // 2147483647 gives 0 and 100 * 282475249 / 2147483647 gives 13. The products exceed 32 bits.
  EXPECT_EQ(table.calls[0],
            std::pair(int(100 * 16807ll / 2147483647), int(100 * 282475249ll / 2147483647)));
  const uint32_t third = kbs_nextRandom(282475249);
  EXPECT_EQ(table.calls[1].first, int(100 * int64_t(third) / 2147483647));
}

// The steps one by one, with every search done anew.
struct PlainMatrixClustering {
  const ScoreTable& table;
  float maxSow = 0.98f;

  // Fills the gap with the last element, so the order changes. Loops that remove while walking go
  // from the end, where the element moved in has already been looked at.
  static void removeAt(std::vector<int>& list, int place) {
    list[size_t(place)] = list.back();
    list.pop_back();
  }
  float m(int i, int j) const { return i == j ? 1 : table.at(i, j); }

  int create(std::vector<int>& labels, float thr, int maxSize) const {
    // u holds the unlabelled items; p (still to be covered by a seed), f (free to join) and
    // members hold positions in u. memberLabels runs parallel to members and must lose the same
    // places.
    std::vector<int> u, p, f, members, memberLabels;
    for (size_t i = 0; i < labels.size(); ++i)
      if (labels[i] < 0) u.push_back(int(i));
    for (size_t i = 0; i < u.size(); ++i) p.push_back(int(i));
    f = p;
    const auto score = [&](int i, int j) { return m(u[size_t(i)], u[size_t(j)]); };
    // Scores above maxSow are damped so that near-copies hardly help a seed: with thr 0.7, a score
    // of 0.985 adds 0.285 * 0.015 = 0.0043, less than a score of 0.71 does.
    const auto c = [&](float s) {
      float d = s - thr >= 0 ? s - thr : 0;
      if (s > maxSow) d *= std::max(1 - s, 0.01f);
      return d;
    };
    while (!p.empty()) {
      int seed = -1;
      float highest = 0;
      for (const int a : p) {
        float weight = 0;
        for (const int b : p)
          if (a != b) weight += c(score(a, b));
        if (weight > highest) {
          highest = weight;
          seed = a;
        }
      }
      // No item left in p has a partner above the threshold there.
      if (seed == -1) break;
      // While sowing, every member is a seed, so the number of members is the next free label.
      memberLabels.push_back(int(members.size()));
      members.push_back(seed);
      removeAt(f, int(std::find(f.begin(), f.end(), seed) - f.begin()));
      // This also removes the seed itself, because its score with itself is 1 and the thresholds
      // used are below that; the loop ends because p shrinks each time.
      for (int i = int(p.size()) - 1; i >= 0; --i)
        if (score(p[size_t(i)], seed) > thr) removeAt(p, i);
    }
    // The best pair of a member and a free item is sought anew after each joining, so an item that
    // has just joined can draw in others. Joining needs a score strictly above thr.
    while (true) {
      float best = -1;
      int member = -1, candidate = -1;
      for (int i = 0; i < int(members.size()); ++i)
        for (int j = 0; j < int(f.size()); ++j)
          if (score(members[size_t(i)], f[size_t(j)]) > best) {
            best = score(members[size_t(i)], f[size_t(j)]);
            member = i;
            candidate = j;
          }
      if (member == -1 || !(best > thr)) break;
      members.push_back(f[size_t(candidate)]);
      memberLabels.push_back(memberLabels[size_t(member)]);
      removeAt(f, candidate);
    }
    // A seed stays alone if its neighbours joined other clusters. Such clusters are dropped, which
    // leaves gaps in the labels.
    for (int i = int(members.size()) - 1; i >= 0; --i)
      if (std::count(memberLabels.begin(), memberLabels.end(), memberLabels[size_t(i)]) == 1) {
        removeAt(members, i);
        removeAt(memberLabels, i);
      }
    if (members.empty()) return 0;
    if (maxSize > 0) {
      const int k = *std::max_element(memberLabels.begin(), memberLabels.end()) + 1;
      int next = k;
      for (int label = 0; label < k; ++label) {
        const int n = int(std::count(memberLabels.begin(), memberLabels.end(), label));
        // Members are dealt out in turn: five with maxSize 2 give three parts of 2, 2 and 1. New
        // labels start at k, so they cannot be mistaken for a label still to be handled, and k is
        // taken off afterwards.
        const int parts = n > maxSize ? (n + maxSize - 1) / maxSize : 1;
        int seen = 0;
        for (int& own : memberLabels)
          if (own == label) own = next + seen++ % parts;
        next += parts;
      }
      for (int& own : memberLabels) own -= k;
    }
    std::vector<int> distinct = memberLabels;
    std::sort(distinct.begin(), distinct.end());
    distinct.erase(std::unique(distinct.begin(), distinct.end()), distinct.end());
    // Numbering goes on after the largest label in use, and the rank in `distinct` closes the
    // gaps. With all labels at -1 the base is 0.
    const int base = std::max(0, *std::max_element(labels.begin(), labels.end()) + 1);
    for (size_t i = 0; i < members.size(); ++i)
      labels[size_t(u[size_t(members[i])])] =
          base +
          int(std::find(distinct.begin(), distinct.end(), memberLabels[i]) - distinct.begin());
    return int(distinct.size());
  }

  int assign(std::vector<int>& labels, float thr) const {
    std::vector<int> u, a;
    for (size_t i = 0; i < labels.size(); ++i) u.push_back(int(i));
    for (int i = int(u.size()) - 1; i >= 0; --i)
      if (labels[size_t(u[size_t(i)])] >= 0) {
        a.push_back(u[size_t(i)]);
        removeAt(u, i);
      }
    for (int count = 0;; ++count) {
      float best = -1;
      int joining = -1, joined = -1;
      for (int i = 0; i < int(u.size()); ++i)
        for (const int j : a)
          if (m(u[size_t(i)], j) > best) {
            best = m(u[size_t(i)], j);
            joining = i;
            joined = j;
          }
      // Unlike in `create`, a score equal to thr is enough. Items that joined become targets for
      // the rest.
      if (joining == -1 || thr > best) return count;
      labels[size_t(u[size_t(joining)])] = labels[size_t(joined)];
      a.push_back(u[size_t(joining)]);
      removeAt(u, joining);
    }
  }
};

TEST(SowGrowClusterRelator, ClustersLikeThePlainSteps) {
  std::mt19937 random(11);
  int clusters = 0;
  for (int round = 0; round < 1500; ++round) {
    const int size = 1 + int(random() % 30);
    ScoreTable table(size);
    table.randomize(random, 0.01 * double(1 + random() % 30));
    std::vector<int> wanted(size_t(size), -1);
    for (int& label : wanted)
      if (round % 2 == 0 && random() % 8 == 0) label = int(random() % 4) - 1;
    kbs_IntArr labels = intArr(wanted);
    const float thr = 0.6f + 0.05f * float(random() % 5);
    const int maxSize = round % 3 == 0 ? int(1 + random() % 4) : 0;
    // Keeps a reference to the table, which therefore has to outlive it.
    const PlainMatrixClustering plainSteps{table};
    const qfr_SowGrowClusterRelator relator;
    const kbs_ObjectArr cues = numberCues(size);
    // Assigning comes first on both sides, so `create` starts from labels that include existing
    // clusters, possibly with unused numbers between them.
    ASSERT_EQ(relator.assignClusters(cues, table, labels, thr), plainSteps.assign(wanted, thr));
    ASSERT_EQ(valuesOf(labels), wanted) << round;
    const int created = plainSteps.create(wanted, thr, maxSize);
    ASSERT_EQ(relator.createClusters(cues, table, labels, thr, maxSize), created) << round;
    ASSERT_EQ(valuesOf(labels), wanted) << round;
    clusters += created;
  }
  // Makes sure that the comparison covered real clusters and not mostly empty results.
  EXPECT_GT(clusters, 1000);
  kbs_IntArr labels = intArr({0, -1});
  const ScoreTable apart(2);
  // Comparisons with NAN are false, and the outcome must be that nobody joins.
  EXPECT_EQ(qfr_SowGrowClusterRelator().assignClusters(numberCues(2), apart, labels, NAN), 0);
  EXPECT_FATAL(qfr_SowGrowClusterRelator().readFromString("qfr_SowGrowClusterRelator 1.00\n"));
}

TEST(SowGrowClusterRelator, GivesNewClustersNumbersThatNobodyHas) {
  constexpr int most = std::numeric_limits<int>::max();
  ScoreTable table(4);
  table.set(1, 3, 0.9f);
  kbs_IntArr labels = intArr({most - 1, -1, 0, -1});
  // Items 1 and 3 form a cluster that the size limit of 1 splits in two. The first part gets the
  // largest int; counting on would overflow, so the second takes the lowest number not in use,
  // which is 1 because 0 is taken.
  EXPECT_EQ(qfr_SowGrowClusterRelator().createClusters(numberCues(4), table, labels, 0.7f, 1), 2);
  EXPECT_EQ(valuesOf(labels), (std::vector{most - 1, most, 0, 1}));
}

TEST(ScalarMapRelator, CalibratesTheScore) {
  const kvc_FloatCue a = floatCue({0.5f, 0}), b = floatCue({0, 1});
  qfr_ScalarMapRelator relator;
  EXPECT_EQ(relator.relate(a, b), a.similarity(b));
  relator.readFromString(
      "qfr_ScalarMapRelator 1.01\nrelator = kbs_ObjectRef to kvc_Relator \nscl map = NULL\n"
      "sim offset = -0.25\nsim factor = 2\n");
  // The plain score is 0.5, and (0.5 - 0.25) * 2 is 0.5 again.
  EXPECT_EQ(relator.relate(a, b), 0.5f);
  const Template t = templateOf(compactCue({1, 2}, 8));
  EXPECT_EQ(relateMem(relator, t, t), relateMem(kvc_Relator(), t, t));

  // This form of the text has no offset or factor, so the values read before stay in force.
  relator.readFromString("qfr_ScalarMapRelator 1.00\nrelator = NULL\nscl map = NULL\n");
  EXPECT_EQ(relator.simFactor, 2);
  struct Sum : kts_ScalarMap {
    float map(const kts_FloatVec& x) const override { return x.sum(); }
  };
  relator.scalarMap.object = krt_new<Sum>();
  // The map receives the products of the elements, 0.5 * 1 and 0 * 3. Their sum 0.5 is then
  // calibrated to (0.5 - 0.25) * 2.
  EXPECT_EQ(relator.relate(a, floatCue({1, 3})), 0.5f);
}

TEST(FrontRelator, StandsForTheRelatorsOfItsFile) {
  qfr_FrontRelator relator;
  relator.readFromString(
      "qfr_FrontRelator 1.00\nrelator ref = kbs_ObjectRef to kvc_CompactCueRelator 1.00\n"
      "sim map = kvc_SM_RAW_SIM\nclusterer ref = NULL\n"
      "cluster relator ref = kbs_ObjectRef to qfr_StdClusterRelator 1.00\n"
      "compare clusters pairs cap = 7\ncompare clusters norm = qfr_SIM_NORM_AVG\n"
      "compare to cluster norm = qfr_SIM_NORM_MAX\n");
  qfr_FrontRelator copy;
  copy.copy(relator);
  // The source is emptied after copying, so what follows shows that the copy keeps its relators
  // when the source drops its own.
  relator.readFromString(
      "qfr_FrontRelator 1.00\nrelator ref = NULL\nclusterer ref = NULL\ncluster relator ref = "
      "NULL\n");
  const kvc_CompactCue cue = compactCue({1, 2}, 8);
  EXPECT_NEAR(copy.relate(cue, cue), 1, 1e-2);
  EXPECT_EQ(copy.clusterer(), nullptr);
  ASSERT_NE(copy.clusterRelator(), nullptr);
  EXPECT_EQ(static_cast<qfr_StdClusterRelator*>(copy.clusterRelator())->compareClustersPairsCap, 7);

  EXPECT_FALSE(relator.usesImageStamp());
  EXPECT_EQ(relator.clusterRelator(), nullptr);
  EXPECT_FATAL(relator.relate(cue, cue));
}

}  // namespace
