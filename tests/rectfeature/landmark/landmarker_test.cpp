/*
 * Runs the landmarker on flat pictures with painted bright spots and checks where the landmarks
 * end up. The fixture reads a model from text, and run() paints the spots, puts a rough start
 * graph into the record and sends it through the module. The result graph is then compared with
 * the spots or with places worked out from the model. Tests that change the landmarker's settings
 * must do so after readModel(), which reads the whole module anew.
 */
#include "rectfeature/landmark/landmarker.h"

#include <gtest/gtest.h>

#include "detector/rotation.h"
#include "kernel/basic/string_list.h"
#include "rectfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/make_graph.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"
#include "tensor/float3d_arrs.h"

namespace {

using namespace rect_models;

// Four landmarks, each a bright spot of 6 x 6 pixels.
kgp_SpatialGraph modelGraph() {
  return makeGraph({{0, 0, 0}, {1, 40, 0}, {2, 5, 40}, {3, 30, 50}});
}

// Every landmark gets the same cascade, which looks for a block of 6 x 6 in a patch of 12. Its
// four edges weigh 0.25 each, so three of them give 0.75 and miss the threshold of 0.8. The third
// component of a position is the scale; a range of 8 reaches 8 pixels to either side.
std::string oldFeatureSet(const char* version = "1.00", const std::string& tags = "",
                          const kgp_SpatialGraph& graph = modelGraph()) {
  const std::string spot = localCascade({dbfSet(edgesOf({3, 3, 9, 9, 240}, 12))}, {0.8f}, 12);
  const int32_t count = graph.nodeCount();
  kts_Float3DVecArr positions, ranges, steps;
  for (int32_t i = 0; i < count; ++i) {
    const kts_Float3DVec& position = graph.node(i).position;
    positions.append({position.x, position.y, 1});
    ranges.append({8, 8, 0});
    steps.append({1, 1, 0});
  }
  return std::string("krf_LocalFeatureSet ") + version + "\nref graph = " + written(graph) +
         "feature arr = " + collectionText(std::vector(size_t(count), spot)) +
         "pos arr = " + written(positions) + "rng arr = " + written(ranges) +
         "stp arr = " + written(steps) + tags;
}

class RectLandmarker : public testing::Test {
 protected:
  RectLandmarker() { readModel(modelGraph()); }
  void readModel(const kgp_SpatialGraph& graph) {
    readModelText(module, header("kpi_RFLandmarker", "1.00") +
                              "feature ref = " + oldFeatureSet("1.00", "", graph) +
                              "pca map ref = NULL dim pca sub space = 6");
  }
  kpi_RFLandmarker& landmarker() { return kbs_as<kpi_RFLandmarker>(module.module()); }

  // Paints squares of 6 * scale pixels. At scale 1 a spot at x = 43 covers the columns 41 to 46,
  // one more to the right than to the left, because a rectangle of an integral image starts one
  // pixel after its corner. The spots must lie far enough inside the picture, as nothing is
  // clipped here.
  qmx_DCR run(const std::vector<kts_Float2DVec>& spots, const kgp_SpatialGraph& start,
              int32_t scale = 1) {
    kim_ByteImage picture = flatPicture(120 * scale, 120 * scale);
    for (const kts_Float2DVec& spot : spots)
      for (int32_t dy = 1 - 3 * scale; dy <= 3 * scale; ++dy)
        std::fill_n(&picture(int32_t(spot.x) + 1 - 3 * scale, int32_t(spot.y) + dy), 6 * scale,
                    240);
    qmx_DCR record = recordWith(picture);
    record.dcr().make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = start;
    return (record >> module).out();
  }

  const kgp_SpatialGraph roughEyes = makeGraph({{0, 40, 30}, {1, 80, 30}});
  // The start eyes are 40 apart as in the model, which puts landmark 2 at (45, 70) and landmark 3
  // at (70, 80). Each spot is at most 4 pixels away from that in x and y, well within the range of
  // 8.
  const std::vector<kts_Float2DVec> spots = {{43, 28}, {78, 33}, {49, 74}, {66, 77}};
  qmx_GeneralModule module;
};

TEST_F(RectLandmarker, MovesEachLandmarkOntoItsSpot) {
  const qmx_DCR result = run(spots, roughEyes);
  EXPECT_EQ(result.confidence(), 1);
  for (int id = 0; id < 4; ++id)
    EXPECT_TRUE(nodeLiesAt(result, id, spots[id].x, spots[id].y, 1.5f));
}

TEST_F(RectLandmarker, FindsALargeFaceAsItIsOrInAWorkImage) {
  const std::vector<kts_Float2DVec> large = {{86, 56}, {156, 66}, {98, 148}, {132, 154}};
  // The eyes are 80 apart, twice the model's distance, and landmark 2 starts at (90, 140), 8
  // pixels from its spot in both directions. The pose given here has to come out unchanged.
  kgp_SpatialGraph start = makeGraph({{0, 80, 60}, {1, 160, 60}});
  start.principalMat = qde_rotationFromAngles({0, 20, 5}, qde_PAN_FIRST);
  landmarker().workEyeDistance = 40;
  for (const int32_t workWidth : {-1, 100}) {
    landmarker().workWidth = workWidth;
    const qmx_DCR result = run(large, start, 2);
    EXPECT_EQ(result.confidence(), 1) << workWidth;
    for (int id = 0; id < 4; ++id)
      EXPECT_TRUE(nodeLiesAt(result, id, large[id].x, large[id].y, 5)) << workWidth;
    float pan, roll;
    ASSERT_TRUE(result.getPoseAngles(nullptr, &pan, &roll));
    EXPECT_NEAR(pan, 20, 1e-3);
    EXPECT_NEAR(roll, 5, 1e-3);
  }
}

TEST_F(RectLandmarker, FindsAMirroredFace) {
  // Two eyes alone would fit a face turned by 180 degrees just as well. The third node, 40 below
  // the eyes, shows that the face is mirrored: x = 80 - 5 = 75.
  const qmx_DCR result = run({{82, 31}, {41, 29}, {74, 72}, {52, 80}},
                             makeGraph({{0, 80, 30}, {1, 40, 30}, {2, 75, 70}}));
  EXPECT_EQ(result.confidence(), 1);
  EXPECT_TRUE(nodeLiesAt(result, 3, 52, 80, 1.5f));
}

// The corners of the eyes lie nearly on a line, here with the opposite bend.
TEST_F(RectLandmarker, KeepsTheMouthOfAMaskedFaceBelowTheEyes) {
  // The outer corners lie 1 below the inner ones in the model but 2 above them in the picture. A
  // fit to these four points alone could flip the face upside down; the start graph's node 5 tells
  // where the mouth is.
  readModel(makeGraph({{0, 0, 1}, {1, 20, 0}, {2, 40, 0}, {3, 60, 1}, {4, 20, 50}, {5, 40, 50}}));
  const std::vector<kts_Float2DVec> corners = {{20, 30}, {40, 32}, {60, 32}, {80, 30}};
  for (const bool mirrored : {false, true}) {
    // Mirrors the columns 0 to 119 of the picture.
    const auto x = [&](float upright) { return mirrored ? 119 - upright : upright; };
    std::vector<kts_Float2DVec> eyes;
    for (const kts_Float2DVec& corner : corners) eyes.push_back({x(corner.x), corner.y});
    const qmx_DCR result = run(eyes, makeGraph({{0, x(20), 31}, {3, x(80), 31}, {5, x(60), 80}}));
    // No spot is painted for the mouth, so four of six landmarks are found.
    EXPECT_NEAR(result.confidence(), 4.0 / 6, 1e-6);
    EXPECT_TRUE(nodeLiesAt(result, 1, eyes[1].x, eyes[1].y, 1.5f));
    EXPECT_TRUE(nodeLiesAt(result, 4, x(40), 80, 5));
  }
}

TEST_F(RectLandmarker, ConfidenceCountsTheLandmarksThatWereFound) {
  // All three spots are shifted by (3, 2) from the start, so landmark 3 is expected at (70 + 3, 80
  // + 2) without a spot of its own.
  const std::vector<kts_Float2DVec> three = {{43, 32}, {83, 32}, {48, 72}};
  const qmx_DCR result = run(three, roughEyes);
  EXPECT_EQ(result.confidence(), 0.75f);
  EXPECT_TRUE(nodeLiesAt(result, 3, 73, 82, 1.5f));  // It follows the others.

  landmarker().softConfidence = true;
  // The missed landmark now adds -0.0025 instead of 0, which gives 0.7475.
  EXPECT_NEAR(run(three, roughEyes).confidence(), 0.75 + (0.99 - 1) / 4, 1e-6);
  const qmx_DCR nothing = run({}, roughEyes);
  EXPECT_EQ(nothing.confidence(), 0);
  EXPECT_TRUE(nothing.approved());
}

// Matches in a single place fix neither size nor angle. The start eyes are 1.2 times as far apart
// as the model's, 48 instead of 40, and must keep that distance while both move by the same shift.
// With one spot for two eyes, at 8 from the left and -4 from the right one, the smaller move
// counts and not the mean of 2.
TEST_F(RectLandmarker, LandmarksInOnePlaceOnlyShiftTheStartGraph) {
  const kgp_SpatialGraph eyes = makeGraph({{0, 0, 0}, {1, 40, 0}});
  const kgp_SpatialGraph twiceTheSameEye = makeGraph({{0, 0, 0}, {1, 40, 0}, {2, 0, 0}});
  const kgp_SpatialGraph narrowEyes = makeGraph({{0, 0, 0}, {1, 10, 0}});
  const struct {
    const char* name;
    kgp_SpatialGraph model;
    PlacedNode leftEye, rightEye;  // of the start graph
    std::vector<kts_Float2DVec> spots;
    kts_Float2DVec shift;
  } cases[] = {
      {"one eye", eyes, {0, 35, 30}, {1, 83, 30}, {{38, 26}}, {3, -4}},
      {"none", eyes, {0, 35, 30}, {1, 83, 30}, {}, {0, 0}},
      {"one eye twice", twiceTheSameEye, {0, 35, 30}, {1, 83, 30}, {{38, 26}}, {3, -4}},
      {"one place for two eyes", narrowEyes, {0, 35, 30}, {1, 47, 30}, {{43, 26}}, {-4, -4}},
      {"the others beyond the edge", modelGraph(), {0, 95, 95}, {1, 143, 95}, {{98, 91}}, {3, -4}},
  };
  for (const auto& [name, model, leftEye, rightEye, spots, shift] : cases) {
    readModel(model);
    const qmx_DCR result = run(spots, makeGraph({leftEye, rightEye}));
    EXPECT_TRUE(nodeLiesAt(result, 0, leftEye.x + shift.x, leftEye.y + shift.y, 2)) << name;
    EXPECT_TRUE(nodeLiesAt(result, 1, rightEye.x + shift.x, rightEye.y + shift.y, 2)) << name;
  }
}

TEST_F(RectLandmarker, WritesOtherGraphsInPlaceOfItsOwn) {
  landmarker().outGraphRef.setClone(makeGraph({{0, 0, 0}, {1, 40, 0}}));
  landmarker().frontGraphRef.setClone(makeGraph({{0, 0, 0}, {1, 40, 0}, {7, 20, 0}}));
  const qmx_DCR result = run(spots, roughEyes);
  EXPECT_EQ(result.dcr().item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).nodeCount(), 2);
  // Node 7 lies half way between the eyes of the front graph, hence half way between the spots
  // (43, 28) and (78, 33).
  EXPECT_TRUE(nodeLiesAt(result, 7, 60.5f, 30.5f, 1.5f));
}

TEST_F(RectLandmarker, AShapeModelWithoutFreedomGivesItsMeanShape) {
  kbs_ObjectSet shapeModel;
  shapeModel.set(2, modelGraph());
  shapeModel.set(515, identity(8));
  // Holds x and y of the four landmarks in turn, which makes the 8 dimensions of the identity
  // above.
  shapeModel.set(516, makeVec({0, 0, 40, 0, 5, 40, 30, 50}));
  landmarker().pcaMapRef.setClone(shapeModel);
  landmarker().dimPcaSubSpace = -1;
  const qmx_DCR result = run(spots, roughEyes);
  const auto distance = [&](int a, int b) {
    return std::hypot(result.nodeXPosition(a) - result.nodeXPosition(b),
                      result.nodeYPosition(a) - result.nodeYPosition(b));
  };
  // The spots themselves have a ratio of about 1.53, the mean shape 1.46, so a result that
  // followed the spots freely would fail.
  EXPECT_NEAR(distance(0, 3) / distance(0, 1), std::hypot(30, 50) / 40, 1e-4);
}

TEST_F(RectLandmarker, UnusableModelsAreFatal) {
  landmarker().workWidth = 0;
  EXPECT_FATAL(readFrom(written(landmarker()), landmarker()));

  auto& model = landmarker().featureRef.as<krf_LocalFeatureSet>();
  landmarker().workWidth = 100;
  // Leaves id 0 as the only one that the model shares with the start graph, too little to place
  // the model.
  model.refGraphRef.as<kgp_SpatialGraph>().node(1).id = 9;
  EXPECT_FATAL(run(spots, roughEyes));
  landmarker().workWidth = -1;
  model.localList.clear();
  EXPECT_FATAL(run(spots, roughEyes));
}

TEST(LocalFeatureSet, OldFilesKeepTheirTags) {
  krf_LocalFeatureSet model;
  readFrom(oldFeatureSet("1.01", R"(tag list = "a" "b" "c" "d" end_of_list)"), model);
  expectForm(written(model), model);
  // Each tag goes to the landmark at the same place in the list, so a list of one tag for four
  // landmarks can't be read.
  EXPECT_EQ(model.localList.elementAs<kbs_ObjectSet>(2).elementAs<kbs_StringObj>(2).value, "c");
  EXPECT_EQ(model.entry(2).position, kts_Float2DVec(5, 40));
  EXPECT_FATAL(readFrom(oldFeatureSet("1.01", R"(tag list = "a" end_of_list)"), model));
}

}  // namespace
