#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "cue/cluster/advanced_sow_grow_relator.h"
#include "cue/cluster/sow_grow_clusterer.h"
#include "cue/external_cue.h"
#include "plain_sow_grow.h"
#include "support/expect_fatal.h"

namespace {

// Many small sets with many equal scores: any difference in the order of things shows. A few are so
// large that qfr_SimilarityGraph::findEarlier takes several turns.
TEST(SowGrow, ClustersLikeThePlainSteps) {
  std::mt19937 random(7);
  int clusters = 0, assigned = 0;
  for (int round = 0; round < 3000; ++round) {
    const int size = 1 + int(random() % (round % 51 == 3 ? 200 : 40));
    ScoreTable table(size);
    table.randomize(random, 0.01 * double(1 + random() % 30));
    const bool stamps = round % 2 == 1;
    for (uint32_t& stamp : table.stamps) stamp = uint32_t(random() % size_t(2 + size / 2));
    qfr_SowGrowSettings settings;
    settings.maxSimThr = round % 3 == 0 ? 0.8f : 0.98f;
    if (round % 5 == 0) settings.fuseThr = 0.1f * float(random() % 10);
    if (round % 7 == 0) settings.createClustersPairsCap = int(1 + random() % 900);
    if (round % 7 == 1) settings.assignClustersPairsCap = int(1 + random() % 900);
    if (round % 7 == 2) settings.createClustersPairsCap = settings.assignClustersPairsCap = -1;
    const float thr = round % 4 == 0 ? -1.0f : 0.6f + 0.05f * float(random() % 5);
    const int maxSize = round % 11 == 0 ? int(1 + random() % 5) : 0;
    std::vector<int> wanted(size_t(size), -1);
    for (int& label : wanted)
      if (round % 8 < 4 && random() % 8 == 0) label = int(random() % 6) * 3 - 3;

    qfr_SowGrowClusterer plain;
    qfr_SowGrowStampClusterer stamped;
    plain.settings = stamped.settings = settings;
    kvc_Clusterer& clusterer = stamps ? static_cast<kvc_Clusterer&>(stamped) : plain;
    PlainSowGrow plainSteps(table, settings, stamps, thr);
    const std::vector<int> before = wanted;
    const int joined = plainSteps.assign(wanted);
    const std::vector<int> between = wanted;
    const int created = plainSteps.create(wanted, maxSize);

    const kbs_ObjectArr numbers = numberCues(size);
    const NumberTemplates templates(size);
    kvc_ExtRelator templateRelator;
    templateRelator.inner = &table;
    for (const bool external : {false, true}) {
      SCOPED_TRACE("round " + std::to_string(round) + (external ? ", templates" : ""));
      const kbs_ObjectArr& cues = external ? templates.cues : numbers;
      const kvc_Relator& relator = external ? static_cast<kvc_Relator&>(templateRelator) : table;
      kbs_IntArr labels = intArr(before);
      ASSERT_EQ(clusterer.assignClusters(cues, relator, labels, thr), joined);
      ASSERT_EQ(valuesOf(labels), between);
      ASSERT_EQ(clusterer.createClusters(cues, relator, labels, thr, maxSize), created);
      ASSERT_EQ(valuesOf(labels), wanted);
    }
    clusters += created;
    assigned += joined;
  }
  EXPECT_GT(clusters, 3000);
  EXPECT_GT(assigned, 3000);
}

TEST(SowGrow, NumbersNewClustersAfterTheOldOnes) {
  constexpr int most = std::numeric_limits<int>::max();
  ScoreTable table(4);
  table.set(1, 3, 0.9f);
  const kbs_ObjectArr cues = numberCues(4);
  const struct {
    std::vector<int> before;
    float thr;
    int maxSize, created;
    std::vector<int> after;
  } cases[] = {
      {{-1, -1, -1, -1}, -1, 0, 1, {-1, 0, -1, 0}},
      {{4, -1, 2, -1}, -1, 0, 1, {4, 5, 2, 5}},
      {{-3, -1, 0, -1}, -1, 1, 2, {-3, 1, 0, 2}},
      {{-1, -1, -1, -1}, 0.9f, 0, 0, {-1, -1, -1, -1}},
      {{-1, -1, -1, -1}, std::numeric_limits<float>::quiet_NaN(), 0, 1, {-1, 0, -1, 0}},
      {{0, 0, 0, -1}, -1, 0, 0, {0, 0, 0, -1}},
      {{most, -1, 7, -1}, -1, 0, 1, {most, 0, 7, 0}},
      {{most, -1, 0, -1}, -1, 1, 2, {most, 1, 0, 2}},
      {{most - 1, -1, 0, -1}, -1, 1, 2, {most - 1, most, 0, 1}},
  };
  for (const auto& c : cases) {
    kbs_IntArr labels = intArr(c.before);
    EXPECT_EQ(qfr_SowGrowClusterer().createClusters(cues, table, labels, c.thr, c.maxSize),
              c.created);
    EXPECT_EQ(valuesOf(labels), c.after);
  }
}

TEST(SowGrow, FindsTheCopiesOfPictures) {
  constexpr int pictures = 17;
  const kbs_ObjectArr cues = numberCues(2 * pictures);
  const struct {
    float score, thr;
    int created;
  } cases[] = {{0.9997f, -1, pictures},    {0.9997f, 0.99f, pictures}, {0.9997f, 0.9996f, pictures},
               {0.985f, 0.979f, pictures}, {0.985f, 0.985f, 0},        {0.985f, 0.99f, 0}};
  for (const auto& c : cases) {
    ScoreTable table(2 * pictures);
    for (int i = 0; i < pictures; ++i) table.set(i, i + pictures, c.score);
    kbs_IntArr labels(2 * pictures);
    labels.fill(-1);
    EXPECT_EQ(qfr_SowGrowClusterer().createClusters(cues, table, labels, c.thr, 0), c.created)
        << c.score << " above " << c.thr;
  }
}

// Group 0 absorbs group 1. The others resemble only group 1, and follow it.
TEST(SowGrow, FusesChainsOfGroups) {
  const std::vector<int> groups = {0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 3, 3};
  const int size = int(groups.size());
  ScoreTable table(size);
  for (int i = 0; i < size; ++i)
    for (int j = i + 1; j < size; ++j) {
      const int a = groups[size_t(i)], b = groups[size_t(j)];
      const bool seed = i == 0 || groups[size_t(i - 1)] != a || groups[size_t(j - 1)] != b;
      if (a == b) table.set(i, j, seed ? 0.95f : 0.9f);
      if (a != b && !seed && (a == 1 || b == 1)) table.set(i, j, 0.71f);
    }
  qfr_SowGrowClusterer clusterer;
  kbs_IntArr labels(size);
  for (const bool fuses : {false, true}) {
    clusterer.settings.fuseThr = fuses ? 0.5f : 1;
    labels.fill(-1);
    clusterer.createClusters(numberCues(size), table, labels, -1, 0);
    EXPECT_EQ(valuesOf(labels), fuses ? std::vector<int>(groups.size(), 0) : groups);
  }
}

// An application that scores the pairs itself sees all of them, in order.
TEST(SowGrow, AsksForEveryPair) {
  ScoreTable table(4);
  const kbs_ObjectArr cues = numberCues(4);
  kbs_IntArr labels = intArr({1, 1, 2, 1});
  EXPECT_EQ(qfr_SowGrowClusterer().assignClusters(cues, table, labels, -1), 0);
  const std::vector<std::pair<int, int>> pairs = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
  EXPECT_EQ(table.calls, pairs);
  labels.fill(-1);
  table.calls.clear();
  qfr_SowGrowClusterer().createClusters(cues, table, labels, -1, 0);
  EXPECT_EQ(table.calls, pairs);
}

TEST(SowGrow, RefusesWhatCannotWork) {
  const ScoreTable table(3);
  const kbs_ObjectArr cues = numberCues(3);
  qfr_SowGrowClusterer clusterer;
  kbs_IntArr labels = intArr({-1, -1});
  EXPECT_FATAL(clusterer.createClusters(cues, table, labels, -1, 0));
  EXPECT_FATAL(clusterer.assignClusters(cues, table, labels, -1));
  labels = intArr({0, -1, -1});
  for (const int cap : {0, -2}) {
    clusterer.settings.createClustersPairsCap = clusterer.settings.assignClustersPairsCap = cap;
    EXPECT_FATAL(clusterer.createClusters(cues, table, labels, -1, 0));
    EXPECT_EQ(clusterer.assignClusters(cues, table, labels, -1), 0);
  }
}

TEST(SowGrow, PicksTypicalMembers) {
  ScoreTable table(5);
  for (int i = 0; i < 5; ++i)
    for (int j = i + 1; j < 5; ++j) table.set(i, j, 0.1f);
  table.set(0, 1, 0.9f);
  table.set(0, 2, 0.6f);
  table.set(0, 3, 0.5f);
  table.set(0, 4, 0.7f);
  table.set(1, 4, 0.2f);
  table.set(3, 4, 0.17f);
  const kbs_ObjectArr cues = numberCues(5);
  const struct {
    int count;
    std::vector<int> chosen;
    size_t calls;
  } cases[] = {{0, {}, 0},
               {1, {0}, 10},
               {2, {0, 4}, 10 + 4 + 3},
               {3, {0, 4, 2}, 10 + 4 + 3 + 2},
               {5, {0, 1, 2, 3, 4}, 0},
               {9, {0, 1, 2, 3, 4}, 0}};
  for (const auto& c : cases) {
    kbs_IntArr indices = intArr({7});
    table.calls.clear();
    EXPECT_EQ(qfr_SowGrowClusterer().createClusterSubSet(cues, table, c.count, indices),
              int(c.chosen.size()));
    EXPECT_EQ(valuesOf(indices), c.chosen);
    EXPECT_EQ(table.calls.size(), c.calls);
  }
  for (float& score : table.scores) score = std::numeric_limits<float>::infinity();
  kbs_IntArr indices;
  EXPECT_EQ(qfr_SowGrowClusterer().createClusterSubSet(cues, table, 3, indices), 3);
}

TEST(AdvancedSowGrowRelator, ClustersAlikeAndIsNeverRead) {
  std::mt19937 random(3);
  ScoreTable table(60);
  table.randomize(random, 0.1);
  const kbs_ObjectArr cues = numberCues(60);
  kbs_IntArr labels(60), same(60);
  labels.fill(-1);
  same.fill(-1);
  qfr_AdvancedSowGrowRelator relator;
  EXPECT_EQ(relator.createClusters(cues, table, labels, -1, 5),
            qfr_SowGrowClusterer().createClusters(cues, table, same, -1, 5));
  EXPECT_EQ(valuesOf(labels), valuesOf(same));
  kbs_String text;
  relator.writeToString(text);
  EXPECT_NE(std::string(text.c_str())
                .find("\ncompare clusters pairs cap = 10000\n"
                      "compare clusters norm =      qfr_SIM_NORM_RMS\n"
                      "compare to cluster norm =    qfr_SIM_NORM_MAX\n"),
            std::string::npos)
      << text.c_str();
  EXPECT_FATAL(relator.readFromString(text));

  // The last template joins through the second, although all come from one picture.
  ScoreTable chain(4);
  chain.set(0, 1, 0.9f);
  chain.set(1, 3, 0.65f);
  chain.stamps.assign(4, 1);
  relator.settings.simThr = 0.6f;
  labels = intArr({5, -1, -1, -1});
  EXPECT_EQ(relator.assignClusters(numberCues(4), chain, labels, 0.8f), 1);
  EXPECT_EQ(valuesOf(labels), (std::vector{5, 5, -1, -1}));
  EXPECT_EQ(relator.assignClusters(numberCues(4), chain, labels, -1), 1);
  EXPECT_EQ(valuesOf(labels), (std::vector{5, 5, -1, 5}));
}

TEST(AdvancedSowGrowRelator, ComparesClustersByTheSimilarityOfTheirCues) {
  // The tens of a score tell which cue was asked, and the units about which.
  struct DigitCue : NumberCue {
    using NumberCue::NumberCue;
    float similarity(const kvc_Cue& other) const override {
      return float(10 * number + static_cast<const NumberCue&>(other).number);
    }
  };
  kbs_ObjectArr a, b;
  for (const int number : {1, 2}) a.appendEmpty().object = krt_new<DigitCue>(number);
  for (const int number : {3, 7}) b.appendEmpty().object = krt_new<DigitCue>(number);
  qfr_AdvancedSowGrowRelator relator;
  EXPECT_FLOAT_EQ(relator.compareClusters(a, b),
                  std::sqrt((13 * 13 + 17 * 17 + 23 * 23 + 27 * 27) / 4.0f));
  EXPECT_EQ(relator.compareToCluster(DigitCue(4), b), 47);
  relator.compareToClusterNorm = qfr_SIM_NORM_AVG;
  EXPECT_EQ(relator.compareToCluster(DigitCue(4), b), 45);
  relator.compareClustersPairsCap = 1;  // The first pair that is drawn has the first of each.
  EXPECT_EQ(relator.compareClusters(a, b), 13);
}

}  // namespace
