/*
 * Tests comparing graphs and cue lists with images, and the search for the best place around a
 * node. Real features are replaced by cues that are mere positions and score 1 / (1 + distance),
 * so results are exact and compared without tolerance. The fake image also logs the points it is
 * asked for, which lets the scan tests check search order and cache hits by counting. Helpers
 * build a graph whose node i looks for (20 * (i + 1), 20 * (i + 1)), wherever it stands, and a
 * scanner that clears the log before each question.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "cue/cue_arr.h"
#include "cue/disp_sim_relator.h"
#include "cue/float_cue.h"
#include "cue/integrator.h"
#include "cue/scan_disp_relator.h"
#include "cue/trafo.h"
#include "geometry/cluster3d.h"
#include "support/expect_fatal.h"

namespace {

// A cue that knows its place, and finds others alike by their distance.
struct PlaceCue : kvc_Cue {
  PlaceCue(float xA = 0, float yA = 0) : x(xA), y(yA) {}
  float x, y;
  float similarity(const kvc_Cue& other) const override {
    const auto& o = static_cast<const PlaceCue&>(other);
    // Distance 0 gives 1, distance 1 gives 0.5 and distance 3 gives 0.25. The other cue has to be
    // a PlaceCue too, since the cast does not check.
    return 1 / (1 + std::hypot(x - o.x, y - o.y));
  }
  float dispSimilarity(const kvc_Cue& other, kts_Float2DVec& disp) const override {
    const auto& o = static_cast<const PlaceCue&>(other);
    // Points from this cue to the other, so swapping the two turns the sign. The score goes
    // through the virtual similarity, which NegativeCue below relies on.
    disp = {o.x - x, o.y - y};
    return similarity(other);
  }
};

struct PlaceImage : kvc_CueImage {
  // One cue serves for all points: the reference that cueAt returns changes with the next call,
  // and whoever needs it longer has to copy it.
  mutable PlaceCue cue;
  mutable std::vector<std::pair<float, float>> asked;
  int32_t width() const override { return 100; }
  int32_t height() const override { return 100; }
  const kvc_Cue& cueAt(float x, float y) const override {
    asked.emplace_back(x, y);
    cue.x = x;
    cue.y = y;
    return cue;
  }
};

// Nodes that look for (20, 20) and (40, 40), standing where they are told.
krt_TmplPtr<kvc_CueGraph> twoNodes(const std::vector<kts_Float2DVec>& places) {
  // As many nodes as there are places, in spite of the name. What a node looks for depends on its
  // index, where it stands on the argument.
  const auto graph = krt_new<kvc_CueGraph>();
  const auto cues = krt_new<kvc_CueArr>();
  const auto cluster = krt_new<kge_Cluster3D>();
  for (size_t i = 0; i < places.size(); ++i) {
    cues->elements.appendEmpty().object = krt_new<PlaceCue>(20 * float(i + 1), 20 * float(i + 1));
    cluster->append(kts_Float3DVec(places[i].x, places[i].y, 5));
  }
  graph->cueCollectionRef.object = cues;
  graph->clusterRef.object = cluster;
  return graph;
}

kge_Cluster2D points(const std::vector<kts_Float2DVec>& places) {
  kge_Cluster2D cluster;
  for (const kts_Float2DVec& place : places) cluster.append(place);
  return cluster;
}

TEST(CueGraph, ReadsOldForms) {
  kvc_CueGraph graph;
  graph.spatialTag = "face";
  const std::string rest =
      "cluster ref = NULL\ncue collection ref = NULL\nid arr = kbs_IntArr size = 2 ( 4, 5 )\n"
      "group bit field arr = kbs_IntArr size = 0 (  )\nconnection arr = kbs_IntArr size = 0 (  )\n"
      "cue image width = 3\ncue image height = 4\n";
  // Form 1.00 has no spatial tag, so the one set before stays.
  graph.readFromString(("kvc_CueGraph kvc_CueGraph version = 1.00\n" + rest).c_str());
  EXPECT_STREQ(graph.spatialTag.c_str(), "face");
  EXPECT_EQ(graph.idArr[1], 5);
  EXPECT_EQ(graph.cueImageHeight, 4);
  kvc_CueGraph other;
  other.readFromString(
      ("kvc_CueGraph kvc_CueGraph version = 1.01\nspatial tag = \"other\"\n" + rest).c_str());
  // The tags are "face" and "other", yet the graphs are equal: the tag does not count, whereas the
  // ids do.
  EXPECT_TRUE(graph == other);
  other.idArr.append(6);
  EXPECT_FALSE(graph == other);
  EXPECT_FATAL(other.newTrafo(kvc_PYRAMID_TRAFO));
}

TEST(CueImage, CopiesTheCuesAtPoints) {
  struct FloatImage : PlaceImage {
    // One cue stands for the whole image and takes its format from x. Had the list kept
    // references, both elements would show 8.
    mutable kvc_FloatCue own;
    const kvc_Cue& cueAt(float x, float) const override {
      own.format = int32_t(x);
      return own;
    }
  } image;
  kvc_CueArr cues;
  image.cues(points({{3, 0}, {8, 0}}), cues);
  ASSERT_EQ(cues.size(), 2);
  EXPECT_EQ(cues.element(0).formatId(), 3);
  EXPECT_EQ(cues.element(1).formatId(), 8);
  // No points empty a list that was filled before.
  image.cues(points({}), cues);
  EXPECT_EQ(cues.size(), 0);
}

TEST(CueImage, AsksItsOwnCueAtAPointAndTheOtherCueToAPoint) {
  // The sign of a similarity tells which of the two cues was asked.
  struct NegativeCue : PlaceCue {
    using PlaceCue::PlaceCue;
    float similarity(const kvc_Cue& other) const override { return -PlaceCue::similarity(other); }
  };
  kvc_CueArr cues;
  cues.elements.appendEmpty().object = krt_new<NegativeCue>(11.0f, 20.0f);
  cues.elements.appendEmpty().object = krt_new<NegativeCue>(30.0f, 43.0f);
  // The first cue lies 1 to the right of its point, the second 3 below: scores 0.5 and 0.25, with
  // shifts (1, 0) and (0, 3).
  const kge_Cluster2D places = points({{10, 20}, {30, 40}});
  const PlaceImage image;

  kts_Float2DVec shift;
  EXPECT_EQ(image.similarityAt(10, 20, cues.element(0)), 0.5f);
  // The listed cue is asked here, hence the minus; its shift leads from the cue to the point and
  // is reversed as well.
  EXPECT_EQ(image.similarityTo(cues.element(0), 10, 20), -0.5f);
  EXPECT_EQ(image.dispSimilarityAt(10, 20, cues.element(0), shift), 0.5f);
  EXPECT_EQ(shift, kts_Float2DVec(1, 0));
  EXPECT_EQ(image.dispSimilarityTo(cues.element(0), 10, 20, shift), -0.5f);
  EXPECT_EQ(shift, kts_Float2DVec(-1, 0));

  // Brings either kind of array into a vector that can be compared and printed whole.
  const auto listed = [](const auto& array) { return std::vector(array.begin(), array.end()); };
  using Shifts = std::vector<kts_Float2DVec>;
  kbs_FloatArr sims;
  kts_Float2DVecArr shifts;
  EXPECT_EQ(listed(image.similaritiesAt(places, cues, sims)), (std::vector{0.5f, 0.25f}));
  EXPECT_EQ(listed(image.similaritiesTo(cues, places, sims)), (std::vector{-0.5f, -0.25f}));
  // With displacements the shifts are what is returned, and the scores come in the array passed
  // along.
  EXPECT_EQ(listed(image.dispSimilaritiesAt(places, cues, sims, shifts)), (Shifts{{1, 0}, {0, 3}}));
  EXPECT_EQ(listed(sims), (std::vector{0.5f, 0.25f}));
  EXPECT_EQ(listed(image.dispSimilaritiesTo(cues, places, sims, shifts)),
            (Shifts{{-1, 0}, {0, -3}}));
  EXPECT_EQ(listed(sims), (std::vector{-0.5f, -0.25f}));
}

TEST(GraphImageRelator, ComparesNodeByNode) {
  const auto image = krt_new<PlaceImage>();
  const auto graph = twoNodes({{20, 20}, {41, 40}});
  kvc_GraphImageRelator relator;
  EXPECT_TRUE(relator.acceptsFirst(kvc_CueGraph::descriptor()));
  EXPECT_FALSE(relator.acceptsSecond(kvc_CueGraph::descriptor()));
  // The first node stands where it should and scores 1, the second is off by 1 and scores 0.5; the
  // mean is 0.75.
  EXPECT_EQ(relator.relate(*graph, *image), 0.75f);
  // The graph and image just compared were not kept; points can be related only after both have
  // been set.
  EXPECT_FATAL(relator.relatePoints(points({})));

  relator.setGraph(graph);
  relator.setImage(image);
  kts_Float2DVecArr disp;
  kbs_FloatArr sims;
  EXPECT_EQ(relator.dispRelateHeld(disp, sims), 0.75f);
  // From the 40 the node looks for to the 41 where it stands, so it is the graph's cue that is
  // asked.
  EXPECT_EQ(disp[1].x, 1);
  EXPECT_EQ(relator.nodeSimilarity(1, {40, 42}), 1 / 3.0f);
  // Without points the call with displacements gives 0, but the plain one the mean of nothing,
  // which is NaN.
  EXPECT_EQ(relator.dispRelatePoints(points({}), disp, sims), 0);
  EXPECT_TRUE(std::isnan(relator.relatePoints(points({}))));
  EXPECT_FATAL(relator.relatePoints(points({{1, 1}, {2, 2}, {3, 3}})));

  struct First : kvc_Integrator {
    float integrate(const kbs_FloatArr& all) const override { return all[0]; }
  };
  // The relator shares the graph, so an integrator set now still takes effect. It picks the first
  // score, 0.5, where the mean would be 0.75.
  graph->integratorRef.object = krt_new<First>();
  EXPECT_EQ(relator.relatePoints(points({{20, 21}, {40, 40}})), 0.5f);
}

TEST(DispSimRelator, ScoresWithDisplacement) {
  EXPECT_EQ(kvc_DispSimRelator().relate(PlaceCue(1, 1), PlaceCue(1, 2)), 0.5f);
  kvc_CueArr pair;
  for (const float x : {0.f, 2.f}) pair.elements.appendEmpty().object = krt_new<PlaceCue>(x);
  kts_Float2DVec disp;
  // The shifts to 4 are 4 from the cue at 0 and 2 from the cue at 2; their mean is 3.
  pair.dispSimilarity(PlaceCue(4), disp);
  EXPECT_EQ(disp.x, 3);
}

struct Scanner {
  explicit Scanner(const std::vector<kts_Float2DVec>& places, float width = 3, float step = 1) {
    relator.scanWidth = width;
    relator.scanStep = step;
    // Asking for the cache is not enough: with the single setImage below, the scanner still works
    // without it.
    relator.useCache = true;
    relator.setGraph(twoNodes(places));
    relator.setImage(image);
  }
  float ask(const std::vector<kts_Float2DVec>& places) {
    // Leaves in the log just the points of this one question.
    image->asked.clear();
    return relator.dispRelatePoints(points(places), disp, sims);
  }
  krt_TmplPtr<PlaceImage> image = krt_new<PlaceImage>();
  kvc_ScanDispGraphImageRelator relator;
  kts_Float2DVecArr disp;
  kbs_FloatArr sims;
};

TEST(ScanDispRelator, SearchesTheWindowRowByRow) {
  Scanner scanner({{10, 10}});
  scanner.ask({{10, 10}});
  // The node's own place comes first. The window then starts at 10 - 3 / 2 = 8.5 and goes on in
  // steps of 1 while below 11.5, x running faster than y: 1 + 3 * 3 places. The node looks for
  // (20, 20), so the last one wins with a shift of 0.5 each way.
  const std::vector<std::pair<float, float>> places = {
      {10, 10},   {8.5, 8.5},  {9.5, 8.5},  {10.5, 8.5}, {8.5, 9.5},
      {9.5, 9.5}, {10.5, 9.5}, {8.5, 10.5}, {9.5, 10.5}, {10.5, 10.5}};
  EXPECT_EQ(scanner.image->asked, places);
  EXPECT_EQ(scanner.disp[0].x, 0.5f);
  EXPECT_EQ(scanner.disp[0].y, 0.5f);

  // Among places just as good a node stays where it is.
  Scanner between({{20.5f, 20}});
  // The node is 0.5 away from its target, and so are (20, 19.5) and (20, 20.5) in the window. A
  // place has to be strictly better to win.
  between.ask({{20.5f, 20}});
  EXPECT_EQ(between.sims[0], 1 / 1.5f);
  EXPECT_EQ(between.disp[0].y, 0);

  Scanner still({{10, 10}}, 0);
  still.ask({{10, 10}});
  EXPECT_EQ(still.image->asked.size(), 1u);
  EXPECT_EQ(still.disp[0].x, 0);
  // With these steps the scan would stand still or run backwards; 1e-9 is lost when added to a
  // float near 10.
  for (const float step : {0.0f, -1.0f, 1e-9f}) {
    Scanner endless({{10, 10}}, 3, step);
    EXPECT_FATAL(endless.ask({{10, 10}}));
  }
}

TEST(ScanDispRelator, RemembersTheLastWindow) {
  Scanner scanner({{10.2f, 10.2f}, {39, 39}});
  scanner.relator.setImage(scanner.image);  // the second binding turns the cache on
  const float score = scanner.ask({{10.2f, 10.2f}, {39, 39}});
  // Two nodes with ten places each; the same question again is answered from the cache.
  EXPECT_EQ(scanner.image->asked.size(), 20u);
  EXPECT_EQ(scanner.ask({{10.2f, 10.2f}, {39, 39}}), score);
  EXPECT_EQ(scanner.image->asked.size(), 0u);
  // Moved one step to the right, then one down, the window keeps six of its nine places. Three new
  // ones and the node's own place are asked.
  for (const kts_Float2DVec place : {kts_Float2DVec(11.2f, 10.2f), kts_Float2DVec(11.2f, 11.2f)}) {
    scanner.ask({place});
    EXPECT_EQ(scanner.image->asked.size(), 4u);
  }
  // The window that was built for the first node has not touched the second one's.
  scanner.ask({{11.2f, 10.2f}, {40, 39}});
  const float cached = scanner.sims[1];
  // Binding the image again empties the cache, so the next answer is computed afresh and can check
  // the cached one.
  scanner.relator.setImage(scanner.image);
  scanner.ask({{11.2f, 10.2f}, {40, 39}});
  EXPECT_EQ(scanner.sims[1], cached);
  EXPECT_EQ(scanner.image->asked.size(), 20u);

  // A larger graph and a wider window than those the cache was made for.
  scanner.relator.setGraph(twoNodes({{1, 1}, {2, 2}, {3, 3}, {4, 4}}));
  scanner.relator.scanWidth = 4.5f;
  EXPECT_GT(scanner.ask({{1, 1}, {2, 2}, {3, 3}, {4, 4}}), 0);
  // From 2.25 before the node to below 2.25 after it there are 5 steps, so 25 places and the
  // node's own.
  EXPECT_EQ(scanner.image->asked.size(), 4 * 26u);
  // And no window at all: each node is compared where it stands.
  scanner.relator.scanWidth = 0;
  scanner.ask({{20, 23}});
  EXPECT_EQ(scanner.image->asked.size(), 1u);
  EXPECT_EQ(scanner.sims[0], 0.25f);
  EXPECT_EQ(scanner.disp[0].y, 0);
}

TEST(ScanDispRelator, ReadsTheOldForm) {
  kvc_ScanDispGraphImageRelator relator;
  relator.useCache = true;
  relator.readFromString(
      "kvc_ScanDispGraphImageRelator kvc_GraphImageRelator version = 1.00\n"
      "kvc_ScanDispGraphImageRelator version = 1.00\nscan width = 5\nscan step = 0.5\n");
  EXPECT_EQ(relator.scanStep, 0.5f);
  // The old form says nothing about the cache, and the flag stays.
  EXPECT_TRUE(relator.useCache);
}

}  // namespace
