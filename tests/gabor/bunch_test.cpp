/*
 * Checks how jets are compared with bunches of jets, how arrays of jets are averaged, and how a
 * relator lays a bunch graph over an image of jets. Random jets from fixed seeds are moved by
 * known amounts, so the right score and displacement are known beforehand. Bunch arrays and
 * relator settings go in as text. The Matching fixture joins a graph, an image that counts its
 * questions and a relator, whose held graph and image must be set before the calls that rely on
 * them.
 */
#include "gabor/bunch_graph.h"
#include "gabor/graph_image_relator.h"
#include "gabor/jet_array_relator.h"
#include "gabor/jet_similarity.h"
#include "gabor/on_demand_jet_image.h"
#include "geometry/cluster3d.h"
#include "image/byte_image.h"
#include "kernel/runtime/mem_out_stream.h"
#include "make_jets.h"
#include "support/expect_fatal.h"
#include "support/pictures.h"

namespace {

std::string textOf(const kbs_Object& object) {
  ksm_MemOutStream out(ksm_TEXT);
  object.write(out);
  return {reinterpret_cast<const char*>(out.data()), size_t(out.size())};
}

kgc_APhBunchCue bunchOf(const kgc_APhHomCueArr& jets) {
  kgc_APhBunchCue bunch;
  bunch.copy(jets);
  return bunch;
}

// Each jet is changed as a copy and has to be written back with setCue.
void normalise(kgc_APhHomCueArr& jets) {
  for (int32_t i = 0; i < jets.size(); ++i) {
    kgc_APhCue jet = jets.element(i);
    jet.normalize();
    jets.setCue(i, jet);
  }
}

TEST(BunchJet, CountsAsItsBestJet) {
  std::mt19937 random(1);
  kgc_APhHomCueArr jets = randomJets(random, faceBank(3, 4), 6);
  normalise(jets);
  const kgc_APhBunchCue bunch = bunchOf(jets);
  // The displacement found leads back to the unmoved jet, so its signs are the reverse of these:
  // -0.5 and 0.25.
  const kgc_APhHomCueArr moved = movedJets(jets, 0.5f, -0.25f);
  kbs_FloatArr scores;
  kbs_IntArr indices;
  for (int32_t i = 0; i < jets.size(); ++i) {
    const kgc_APhCue jet = moved.element(i);
    // The loop is the plain definition of the bunch scores: the maximum over the single jets, and
    // never below 0. The bunch has to reproduce it to the last bit.
    float best = 0, bestRange = 0, bestMagnitudes = 0;
    for (int32_t k = 0; k < jets.size(); ++k) {
      kts_Float2DVec disp;
      best = std::max(best, jets.element(k).dispSimilarity(jet, disp));
      bestRange = std::max(bestRange, jets.element(k).dispSimilarityRange(jet, 4, 8, disp));
      bestMagnitudes = std::max(bestMagnitudes, jets.element(k).similarity(jet));
    }
    kts_Float2DVec disp;
    EXPECT_EQ(bunch.similarity(jet), bestMagnitudes);
    EXPECT_EQ(bunch.dispSimilarity(jet, disp), best);
    EXPECT_NEAR(disp.x, -0.5, 0.01);
    EXPECT_NEAR(disp.y, 0.25, 0.01);
    EXPECT_EQ(kgc_bunchPhaseSimilarityRange(bunch, jet, 4, 8, disp), bestRange);
    // The jet's own magnitudes are the most alike, so even a single comparison finds it.
    for (const float fraction : {0.f, 0.4f, 1.f, 1e9f, -3.f, NAN}) {
      // Equality shows that at least one jet has its phases compared even for 0, -3 and NAN, since
      // with none the score would be 0. A huge fraction must not reach beyond the bunch.
      EXPECT_EQ(kgc_bunchFastPhaseSimilarity(bunch, jet, fraction, disp, scores, indices), best);
      EXPECT_EQ(
          kgc_bunchFastPhaseSimilarityRange(bunch, jet, fraction, 4, 8, disp, scores, indices),
          bestRange);
    }
  }
}

// One jet has the right magnitudes, the other one the right phases.
TEST(BunchJet, ComparesThePhasesOfTheGivenFraction) {
  std::mt19937 random(7);
  kgc_APhHomCueArr jets = randomJets(random, faceBank(3, 4), 2);
  normalise(jets);
  // Copied before the rows are overwritten, so it keeps the original magnitudes and phases.
  const kgc_APhCue jet = jets.element(0);
  for (int32_t i = 0; i < jet.size(); ++i) {
    // Row 0 keeps the exact magnitudes but gets random phases. Row 1 takes the true phases, with
    // every second magnitude lowered by a tenth, so it comes second when magnitudes are ranked.
    jets.row(0)[i].phase.value = uint16_t(random());
    jets.row(1)[i] = jet.coeffArr[i];
    jets.row(1)[i].abs *= i % 2 ? 0.9f : 1.0f;
  }
  const kgc_APhBunchCue bunch = bunchOf(jets);
  kbs_FloatArr scores;
  kbs_IntArr indices;
  kts_Float2DVec disp;
  // Half of two jets is one, the row with the best magnitudes and the wrong phases. With the
  // fraction 1 the other row is compared too and wins.
  EXPECT_LT(kgc_bunchFastPhaseSimilarity(bunch, jet, 0.5f, disp, scores, indices), 0.7f);
  EXPECT_GT(kgc_bunchFastPhaseSimilarity(bunch, jet, 1, disp, scores, indices), 0.9f);
}

TEST(BunchJet, WithoutJetsScoresZero) {
  std::mt19937 random(2);
  const kgc_APhHomCueArr jets = randomJets(random, faceBank(3, 4), 1);
  kgc_APhHomCueArr none;
  none.setSize(0, jets.bank());
  const kgc_APhBunchCue bunch = bunchOf(none);
  kbs_FloatArr scores;
  kbs_IntArr indices;
  // Starts away from zero to show that the displacement is reset even when there is nothing to
  // compare.
  kts_Float2DVec disp(3, 4);
  const kgc_APhCue& jet = jets.element(0);
  EXPECT_EQ(kgc_bunchFastPhaseSimilarity(bunch, jet, 0.5f, disp, scores, indices), 0);
  EXPECT_EQ(disp.x, 0);
  EXPECT_EQ(kgc_bunchPhaseSimilarity(bunch, jet, disp), 0);
  // This bunch has no bank either, unlike the one above, which has a bank but no jets.
  EXPECT_EQ(kgc_bunchPhaseSimilarityRange(kgc_APhBunchCue(), jet, 4, 8, disp), 0);
  EXPECT_FATAL(bunchOf(jets).dispSimilarity(kgc_APhCue(), disp));
}

// As model files hold them: one array of bunches over a bank.
std::string bunchesText(const std::vector<kgc_APhHomCueArr>& bunches, int32_t missing = 0) {
  std::string sizes, jets;
  for (const kgc_APhHomCueArr& bunch : bunches) {
    sizes += (sizes.empty() ? "" : ", ") + std::to_string(bunch.size());
    // With missing above 0 the coefficients fall short of the sizes announced in the header, which
    // gives a contradictory text. The copy below runs on from row 0, so the rows must lie one
    // after another.
    kbs_AbsPhaseArr coeffs(bunch.size() * bunch.cueLength() - missing);
    std::copy_n(bunch.row(0), coeffs.size(), coeffs.begin());
    jets += textOf(coeffs) + "\n";
  }
  const std::string count = std::to_string(bunches.size());
  // The bank is written once, from the first bunch, so the list may not be empty and its bunches
  // must share one bank.
  return "kgc_APhBunchCueArr kgc_APhBunchCueArr version = 1.00\ngabor param = " +
         textOf(bunches[0].bank()) + "\nbunch size arr = kbs_IntArr size = " + count + " ( " +
         sizes + " )\nnumber of cues = " + count + "\n" + jets;
}

TEST(BunchArray, HandsOutTheBunchesOfItsNodes) {
  std::mt19937 random(3);
  const kgc_GaborParam bank = faceBank(2, 3);
  const std::vector<kgc_APhHomCueArr> jets = {randomJets(random, bank, 2),
                                              randomJets(random, bank, 5)};
  kgc_APhBunchCueArr array;
  array.readFromString(bunchesText(jets).c_str());
  kgc_APhBunchCueArr copy;
  copy.copy(array);
  // The source is read again with a single bunch, so the copy must keep its two independently of
  // it.
  array.readFromString(bunchesText({jets[0]}).c_str());
  ASSERT_EQ(copy.size(), 2);
  for (int32_t i = 0; i < 2; ++i) {
    const kgc_APhBunchCue& bunch = copy.element(i);
    ASSERT_EQ(bunch.size(), jets[size_t(i)].size());
    // The coefficients went through text, which costs some digits.
    EXPECT_NEAR(bunch.row(1)[3].abs, jets[size_t(i)].row(1)[3].abs, 1e-3);
  }
  EXPECT_FATAL(copy.element(2));
  EXPECT_FATAL(array.readFromString(bunchesText(jets, 1).c_str()));
}

TEST(JetArrayRelator, AveragesWhatPassesTheThreshold) {
  std::mt19937 random(4);
  kgc_APhHomCueArr jets = randomJets(random, faceBank(4, 4), 4);
  normalise(jets);
  kgc_DispCueArrThrRelator plain;
  kgc_DispCueArrThrWgtRelator weighted;
  EXPECT_NEAR(plain.relate(jets, jets), 1, 1e-5);
  EXPECT_NEAR(weighted.relate(jets, jets), 1, 1e-5);
  // Two weights serve four nodes, and a node without one counts as 1. The scores become 0.5, -1, 1
  // and 1; the negative one is dropped, and 2.5 is still divided by all 4 nodes.
  weighted.nodeWeightArr.setSize(2);
  weighted.nodeWeightArr[0] = 0.5f;
  weighted.nodeWeightArr[1] = -1;  // falls below the threshold
  EXPECT_NEAR(weighted.relate(jets, jets), 2.5 / 4, 1e-5);
  // The threshold applies after weighting, so the node at 0.5 now drops out as well and 2 of 4
  // remain.
  weighted.threshold = 0.75f;
  EXPECT_NEAR(weighted.relate(jets, jets), 2.0 / 4, 1e-5);
  plain.threshold = 1.5f;
  EXPECT_EQ(plain.relate(jets, jets), 0);
  // No nodes at all must give 0 and not a division by zero.
  EXPECT_EQ(plain.relate(kgc_APhHomCueArr(), kgc_APhHomCueArr()), 0);

  kgc_APhHomCueArr fewer = randomJets(random, faceBank(4, 4), 3);
  // The first array may be the shorter one, but not the second.
  plain.relate(fewer, jets);
  EXPECT_FATAL(plain.relate(jets, fewer));
  // Banks of 2 x 8 and 4 x 4 both have 16 kernels, so comparing the lengths of the jets would not
  // tell them apart.
  EXPECT_FATAL(plain.relate(fewer, randomJets(random, faceBank(2, 8), 4)));
}

// A picture whose jet at (i, y) is jet i of an array, moved down by y.
struct JetRow : kvc_CueImage {
  kgc_APhHomCueArr jets;
  // cueAt returns a reference to this one jet, so a result is valid until the next question.
  mutable kgc_APhCue jet;
  // Counts the calls of cueAt, which shows whether the relator answered from its memory.
  mutable int asked = 0;
  int32_t width() const override { return jets.size(); }
  int32_t height() const override { return 10; }
  const kvc_Cue& cueAt(float x, float y) const override {
    ++asked;
    jet = movedJets(jets, 0, y).element(int32_t(x));
    return jet;
  }
};

struct Matching : testing::Test {
  Matching() {
    std::mt19937 random(5);
    kgc_APhHomCueArr jets = randomJets(random, faceBank(3, 4), 3);
    normalise(jets);
    std::vector<kgc_APhHomCueArr> bunches;
    const auto cluster = krt_new<kge_Cluster3D>();
    for (int32_t i = 0; i < 3; ++i) {
      kgc_APhHomCueArr bunch = randomJets(random, jets.bank(), 4);
      normalise(bunch);
      // Jet i of the image is hidden among random ones in bunch i, so each node has a perfect
      // match at its own place and the expected score is 1.
      bunch.setCue(2, jets.element(i));
      bunches.push_back(bunch);
      // Node i stands at x = i and y = 0, where the image has the unmoved jet i. The depth of 9
      // must have no influence.
      cluster->append(kts_Float3DVec(float(i), 0, 9));
    }
    const auto array = krt_new<kgc_APhBunchCueArr>();
    array->readFromString(bunchesText(bunches).c_str());
    graph->cueCollectionRef.object = array;
    graph->clusterRef.object = cluster;
    image->jets = jets;
  }
  // By name, as model files set them.
  void set(const std::string& fraction, int high, int low, int cached) {
    relator.readFromString(("kgc_DispGraphImageRelator kvc_GraphImageRelator version = 1.00\n"
                            "kgc_DispGraphImageRelator version = 1.00\nfast disp fraction = " +
                            fraction + " ignore high levels = " + std::to_string(high) +
                            " ignore low levels = " + std::to_string(low) +
                            " cached positions = " + std::to_string(cached))
                               .c_str());
  }
  kge_Cluster2D places(float y) const {
    kge_Cluster2D cluster;
    for (const float x : {0.f, 1.f, 2.f}) cluster.append({x, y});
    return cluster;
  }

  krt_TmplPtr<kgc_APhBunchGraph> graph = krt_new<kgc_APhBunchGraph>();
  krt_TmplPtr<JetRow> image = krt_new<JetRow>();
  kgc_DispGraphImageRelator relator;
  kts_Float2DVecArr disps;
  kbs_FloatArr sims;
};

TEST_F(Matching, FindsHowFarEachNodeIsOff) {
  const auto check = [&](const char* fraction, int high, int low) {
    SCOPED_TRACE(testing::Message() << fraction << ", " << high << ", " << low);
    set(fraction, high, low, 1);
    EXPECT_NEAR(relator.relate(*graph, *image), 1, 1e-3);
    // Half a pixel below the right places, the score must hardly suffer, and each node must report
    // a way back of -0.5.
    EXPECT_NEAR(relator.dispRelateGraph(*graph, places(0.5f), *image, disps, sims), 1, 1e-2);
    for (int32_t i = 0; i < 3; ++i) {
      EXPECT_NEAR(sims[i], 1, 1e-2);
      EXPECT_NEAR(disps[i].x, 0, 0.02);
      EXPECT_NEAR(disps[i].y, -0.5, 0.02);
    }
  };
  check("1", 0, 0);
  check("0.25", 0, 0);
  check("1", 1, 0);
  check("0.3", 1, 1);
  // A negative number of levels leaves out none.
  check("1", -5, 1);
  set("1", 2, 2, 1);  // no kernel is left
  // The copy must take over the settings as well, so it too has no kernels to compare and scores
  // 0.
  kgc_DispGraphImageRelator copy;
  copy.copy(relator);
  EXPECT_EQ(relator.relate(*graph, *image), 0);
  EXPECT_EQ(copy.relate(*graph, *image), 0);
  EXPECT_EQ(relator.dispRelateGraph(*graph, {}, *image, disps, sims), 0);
  kge_Cluster2D four = places(0);
  four.append({0, 0});
  EXPECT_FATAL(relator.relateGraph(*graph, four, *image));
}

TEST_F(Matching, RemembersPlacesOfTheHeldPair) {
  struct Case {
    int cached;
    std::vector<float> visits;
    int asked;
  };
  // The last number is how many questions reach the image for node 1. With one place remembered,
  // the visits 1, 1, 2, 2, 1 ask at the first 1, the first 2 and again at the last 1, which makes
  // 3. The enormous capacity must not be reserved in advance.
  const Case cases[] = {
      {0, {1, 1, 1}, 3},
      {-2, {1, 1}, 2},
      {1, {1, 1, 2, 2, 1}, 3},
      {2, {1, 2, 3, 1, 3}, 3},  // the first place stays, the second is the newest
      {2000000000, {1, 2, 3, 1, 2, 3}, 3},
  };
  for (const Case& c : cases) {
    set("1", 0, 0, c.cached);
    relator.setGraph(graph);
    relator.setImage(image);
    image->asked = 0;
    for (const float y : c.visits) {
      kts_Float2DVec disp;
      // Both calls concern the same place, so with a memory the second costs no question. The
      // tolerance of 0 demands the same score whether it was remembered or computed.
      EXPECT_NEAR(relator.nodeDispSimilarity(1, {1, y}, disp), relator.nodeSimilarity(1, {1, y}),
                  0);
      if (c.cached <= 0) --image->asked;  // the second question
      EXPECT_NEAR(disp.y, -y, 0.1);
    }
    EXPECT_EQ(image->asked, c.asked) << c.cached;
  }
  relator.setGraph(graph);
  EXPECT_NEAR(relator.relatePoints(places(0)), 1, 1e-3);
  image->asked = 0;
  // Naming the pair already held keeps its remembered places, so the image is not asked again.
  EXPECT_NEAR(relator.relateGraph(*graph, places(0), *image), 1, 1e-3);
  EXPECT_EQ(image->asked, 0);
  // Setting the image or the graph forgets the places, even when it is the same object, and three
  // nodes then cost three new questions each time.
  relator.setImage(image);
  relator.dispRelateHeld(disps, sims);
  EXPECT_EQ(image->asked, 3);
  relator.setGraph(graph);
  relator.dispRelateHeld(disps, sims);
  EXPECT_EQ(image->asked, 6);
  EXPECT_FATAL(relator.nodeSimilarity(3, {0, 0}));
  EXPECT_FATAL(relator.nodeSimilarity(-1, {0, 0}));
  // A graph without bunches is refused when it is set, before anything is compared.
  EXPECT_FATAL(relator.setGraph(krt_new<kvc_CueGraph>()));
}

// An image that computes its jets when asked computes only the kernels that are compared.
TEST_F(Matching, ComparesRangesOfJetsComputedWhenAsked) {
  kim_ByteImage picture = noisePicture(64, 64, 6);
  kgc_APhSpcCueImg jets;
  jets.setImage(picture, image->jets.bank());
  set("1", 1, 0, 0);
  const kge_Cluster2D points = places(30);
  const float score = relator.dispRelateGraph(*graph, points, jets, disps, sims);
  float sum = 0;
  for (int32_t i = 0; i < 3; ++i) {
    kts_Float2DVec disp;
    const auto& bunches = graph->cueCollectionRef.as<kgc_APhBunchCueArr>();
    // The bank has three levels of four kernels. Leaving out the first level starts the range at
    // kernel 4 and keeps the remaining 8, and the relator's score must be the mean of these three.
    sum += kgc_bunchPhaseSimilarityRange(bunches.element(i), jets.cueAt(points[i]), 4, 8, disp);
  }
  EXPECT_GT(score, 0);
  EXPECT_NEAR(score, sum / 3, 1e-5);
}

}  // namespace
