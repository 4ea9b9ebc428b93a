/*
 * Plants patterns at known places of a flat upright scene and checks that two landmark detectors
 * find them. A test usually carries the scene, the starting graph and the true graph into the
 * picture by the same map, then limits the largest distance between found and true nodes. The
 * first detector looks for one pattern near each node of the graph, the second for a single
 * pattern of unknown place and size. Models are read from their text form and then altered by each
 * test. Many calls pass one graph as both start and result, so `locate` has to cope with that.
 */
#include <gtest/gtest.h>

#include "detector/rotation.h"
#include "image/segm_lc_byte_image.h"
#include "kernel/basic/object_list.h"
#include "stagedfeature/landmark/local_detector.h"
#include "stagedfeature/landmark/patch_image_trafo.h"
#include "stagedfeature/landmark/single_local_detector.h"
#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"
#include "support/faces.h"
#include "support/make_graph.h"

namespace {

using namespace planted;

// Ways from the upright scene into the picture.
const kts_Float2DAlt plain({0, 0}, {1, 0, 0, 1});
const kts_Float2DAlt enlarged({10, 20}, {2.5f, 0, 0, 2.5f});
// The determinant is 1.2 * 1.2 + 0.9 * 0.9 = 2.25, so this map enlarges by 1.5 while it turns.
const kts_Float2DAlt turned({150, 10}, {1.2f, -0.9f, 0.9f, 1.2f});
// The determinant is -2.25. The offset of 200 keeps the scene inside the picture: x = 120 lands at
// 200 - 180 = 20.
const kts_Float2DAlt mirrored({200, 0}, {-1.5f, 0, 0, 1.5f});

// A pattern lies around each of the four nodes of this graph.
kgp_SpatialGraph corners() { return graphOf({{30, 30}, {80, 30}, {30, 70}, {80, 90}}); }

// Subtracting 8, half the patch size of 16, puts each node at the centre of its pattern. Fractions
// of a position are cut off, so whole numbers are needed for an exact truth.
kim_ByteImage sceneWith(const kgp_SpatialGraph& graph) {
  kim_ByteImage scene = flatPicture(120, 120);
  for (int32_t i = 0; i < graph.nodeCount(); ++i)
    plant(scene, int32_t(graph.node(i).position.x) - 8, int32_t(graph.node(i).position.y) - 8);
  return scene;
}

// These settings end both text forms of the model: the one with scan nodes and a feature array,
// and the older one with scan data.
const std::string settingsAfterNodes =
    "stage base = 0.5 outlier distance = -1 reset undetected positions = false\n"
    "keep input nodes = false specs = NULL shape map = NULL\n";

std::string settingsBeforeNodes() {
  return "qlf_LocalDetector 1.00 patch size = (16, 16) scan width = 14 scan height = 14\n"
         "interpolated warping = true warp scale threshold = 2 ref graph = " +
         written(corners());
}

// Features belong to scan nodes by their order. All four are the same pattern, so only the place
// of a find tells the nodes apart.
qlf_LocalDetector cornerDetector() {
  qlf_LocalDetector detector;
  readFrom(settingsBeforeNodes() +
               "scan nodes: \"a\" ( 30, 30 ) \"b\" ( 80, 30 ) \"c\" ( 30, 70 ) \"d\" ( 80, 90 )\n"
               "end_of_nodes feature arr = kbs_ObjectList " +
               greyQuad() + greyQuad() + greyQuad() + greyQuad() + "end_of_list\n" +
               settingsAfterNodes,
           detector);
  return detector;
}

// No coordinate of the truth is more than 4 pixels from the start, which lies within the scan area
// of 14 by 14.
TEST(LocalDetector, FindsPlantedPatternsFromARoughStart) {
  const kgp_SpatialGraph truth = graphOf({{33, 28}, {78, 34}, {30, 66}, {84, 91}});
  for (const kts_Float2DAlt& map : {plain, enlarged, turned, mirrored})
    for (const int32_t stride : {1, 3}) {
      qlf_LocalDetector detector = cornerDetector();
      detector.stride = stride;
      kgp_SpatialGraph graph = mapped(corners(), map);
      EXPECT_GT(detector.locate(warped(sceneWith(truth), map, 320), graph, graph), 0.05f);
      // The root of the determinant is the length of one scene pixel in the picture, 2.5 for
      // `enlarged`. The absolute value is needed for `mirrored`, whose determinant is negative.
      EXPECT_LT(largestDistance(graph, mapped(truth, map)), std::sqrt(std::fabs(map.mat.det())))
          << written(map) << stride;
    }
}

// Its window reaches 6 pixels farther down than the pattern, so its centre lies 3 pixels lower.
TEST(LocalDetector, PlacesNodesAtTheCentreOfAWindowThatIsNotSquare) {
  qlf_LocalDetector detector = cornerDetector();
  detector.patchSize.height = 22;
  kgp_SpatialGraph result;
  detector.locate(sceneWith(corners()), corners(), result);
  EXPECT_LT(largestDistance(result, mapped(corners(), {{0, 3}, {1, 0, 0, 1}})), 0.5f);
}

TEST(LocalDetector, JudgesTheNeighboursOfAWindowOnlyAboveItsThreshold) {
  // The sum of the confidences shows whether windows were left out. At stride 3, a threshold of
  // -INFINITY lets every neighbour be judged and must give exactly the sum of stride 1, while
  // INFINITY admits none and must give less.
  const auto summedWeights = [](int32_t stride, float threshold) {
    qlf_LocalDetector detector = cornerDetector();
    detector.stride = stride;
    detector.denseConfThr = threshold;
    kgp_SpatialGraph result;
    detector.locate(sceneWith(corners()), corners(), result);
    return detector.nodeConfidences().sum();
  };
  const float everyWindow = summedWeights(1, 0);
  EXPECT_EQ(summedWeights(3, -INFINITY), everyWindow);
  EXPECT_LT(summedWeights(3, INFINITY), everyWindow);
}

TEST(LocalDetector, LeavesTheGraphWhereNothingIsFound) {
  qlf_LocalDetector detector = cornerDetector();
  const kgp_SpatialGraph start = mapped(corners(), turned);
  kgp_SpatialGraph result;
  // An empty picture, one smaller than the patch, and one with room for all the nodes but nothing
  // to find.
  for (const int32_t pictureSide : {0, 1, 300}) {
    EXPECT_EQ(detector.locate(flatPicture(pictureSide, pictureSide), start, result), 0);
    EXPECT_LT(largestDistance(result, start), 0.01f);
  }
  kgp_SpatialGraph broken = corners();
  broken.node(1).position.x = NAN;
  EXPECT_EQ(detector.locate(sceneWith(corners()), broken, result), 0);
  // Compared as text, since NAN is unequal to itself and would spoil a comparison of numbers. The
  // confidences must be reset to four zeros, not left from an earlier search.
  EXPECT_EQ(written(result), written(broken));
  EXPECT_EQ(written(detector.nodeConfidences()), "kbs_FloatArr size = 4 ( 0, 0, 0, 0 )");
}

TEST(LocalDetector, LetsAnUndetectedNodeFollowTheOthersOrResetsIt) {
  // All three patterns lie 4 pixels right of their start and the fourth is absent. Node 3 then
  // moves along from 80 to 84, or with the reset returns to 80.
  const kgp_SpatialGraph three = graphOf({{34, 30}, {84, 30}, {34, 70}});
  qlf_LocalDetector detector = cornerDetector();
  kgp_SpatialGraph result;
  for (const bool reset : {false, true}) {
    detector.resetUndetectedPositions = reset;
    const float confidence = detector.locate(sceneWith(three), corners(), result);
    // The sum is divided by all four nodes, so the undetected one lowers the confidence.
    EXPECT_FLOAT_EQ(confidence, std::tanh(0.001f * detector.nodeConfidences().sum() / 4));
    EXPECT_NEAR(result.node(0).position.x, 34, 0.5);
    EXPECT_NEAR(result.node(3).position.x, reset ? 80 : 84, 0.5);
  }
}

TEST(LocalDetector, RejectsAnOutlier) {
  qlf_LocalDetector detector = cornerDetector();
  detector.outlierDistance = 3;
  detector.resetUndetectedPositions = true;
  kgp_SpatialGraph result;
  // Only the third pattern is displaced, by 6 pixels, which is more than the outlier distance of
  // 3. Its find is dropped and the node goes back to its start, so the result equals `corners`.
  detector.locate(sceneWith(graphOf({{30, 30}, {80, 30}, {36, 70}, {80, 90}})), corners(), result);
  EXPECT_LT(largestDistance(result, corners()), 0.5f);
}

TEST(LocalDetector, GivesItsPoseAndKeepsForeignNodesOnRequest) {
  qlf_LocalDetector detector = cornerDetector();
  detector.specs = objectFrom(specsText("qlf", -20));
  kgp_SpatialGraph graph = corners();
  graph.appendNode()->id = 99;
  // The order matters: each run starts from the graph that the last one left, so node 99 must
  // survive the first run for the second to remove it. It follows four nodes, hence index 4.
  for (const bool keep : {true, false}) {
    detector.keepInputNodes = keep;
    detector.locate(sceneWith(corners()), graph, graph);
    EXPECT_EQ(graph.indexOfId(99), keep ? 4 : -1);
    EXPECT_NEAR(qde_anglesFromRotation(graph.principalMat, qde_TILT_FIRST).y, -20, 1e-3);
  }
}

TEST(LocalDetector, BorrowsFeaturesByNameInTheOldForm) {
  qlf_LocalDetector lender = cornerDetector();
  // Index 2 belongs to the scan node "c". A feature unlike the other three proves that the
  // borrowing goes by name and doesn't just take the first.
  lender.featureArr.as<kbs_ObjectList>()[2] = objectFrom(greyWave(1, 2));
  // The first entry gives a whole detector as its feature, from which the one called `name` is
  // taken. The second entry gives none and ends up with an empty feature.
  const auto oldForm = [&](const std::string& name) {
    return settingsBeforeNodes() + "scan data: \"" + name +
           "\" ( 1, 2 ) feature = " + written(lender) + "\"x\" ( 3, 4 ) end_of_data " +
           settingsAfterNodes;
  };
  qlf_LocalDetector detector;
  readFrom(oldForm("c"), detector);
  const auto& features = detector.featureArr.as<kbs_ObjectList>();
  ASSERT_EQ(features.size(), 2);
  EXPECT_EQ(written(features[0]), written(objectFrom(greyWave(1, 2))));
  EXPECT_FALSE(features[1]);
  // A model read in the old form is written in the new one, with names and positions kept in
  // order.
  EXPECT_NE(written(detector).find("scan nodes:\n\"c\" ( 1, 2 )\n\"x\" ( 3, 4 )\nend_of_nodes\n"),
            std::string::npos);
  EXPECT_FATAL(readFrom(oldForm("unknown"), detector));
}

TEST(LocalDetector, RefusesAModelThatItCannotSearch) {
  // Each entry breaks one condition: a stride above zero, an even patch width, a reference graph
  // with nodes, a shape map of a fitting type, and one feature for each scan node.
  void (*const damages[])(qlf_LocalDetector&) = {
      [](qlf_LocalDetector& model) { model.stride = 0; },
      [](qlf_LocalDetector& model) { model.patchSize.width = 15; },
      [](qlf_LocalDetector& model) { model.refGraph.clear(); },
      [](qlf_LocalDetector& model) { model.shapeMap = model.refGraph; },
      [](qlf_LocalDetector& model) { model.featureArr.as<kbs_ObjectList>().remove(3); },
  };
  for (const auto damage : damages) {
    // Built anew each time, so that only one damage is present.
    qlf_LocalDetector detector = cornerDetector();
    damage(detector);
    kgp_SpatialGraph result;
    EXPECT_FATAL(detector.locate(sceneWith(corners()), corners(), result));
  }
}

// Its graph is the diagonal of the window.
qlf_SingleLocalDetector patternDetector() {
  qlf_SingleLocalDetector detector;
  readFrom("qlf_SingleLocalDetector 1.00 image trafo = " + trafoText(96) +
               "feature = " + greyQuad() +
               "stage base = 0.5 min scale = 1 max scale = 4 scale step = 1.1 stride = 1\n"
               "ref graph = " +
               written(graphOf({{0, 0}, {16, 16}})) + "conf map = NULL",
           detector);
  return detector;
}

kgp_SpatialGraph eyes() { return graphOf({{44, 60}, {76, 60}}); }

TEST(SingleLocalDetector, FindsThePlaceAndTheSizeOfAPlantedPattern) {
  for (const kts_Float2DAlt& map : {plain, turned})
    for (const int32_t cell : {6, 11})
      for (const int32_t stride : {1, 2}) {
        kim_ByteImage scene = flatPicture(120, 120);
        plant(scene, 30, 50, cell);
        // The pattern is four cells wide, so it measures 24 or 44 pixels in the scene.
        const float size = 4 * float(cell);
        qlf_SingleLocalDetector detector = patternDetector();
        detector.stride = stride;
        detector.denseStageDrop = 0;
        kgp_SpatialGraph graph = mapped(eyes(), map);
        // The search has to hand this pose back unchanged, though it replaces the nodes of the
        // same graph.
        const kts_Float3DMat pose = qde_rotationFromAngles({0, 20, 0}, qde_PAN_FIRST);
        graph.principalMat = pose;
        const kim_SegmLCByteImage picture(warped(scene, map, 320));
        EXPECT_GT(detector.locate(picture, graph, graph), 0);
        const kgp_SpatialGraph truth = graphOf({{30, 50}, {30 + size, 50 + size}});
        // The tolerance is a tenth of the pattern's size in the scene, 2.4 pixels for cells of 6.
        // It doesn't grow with `turned`, where the picture is 1.5 times as large.
        EXPECT_LT(largestDistance(graph, mapped(truth, map)), size / 10) << cell << written(map);
        EXPECT_EQ(graph.principalMat, pose);
      }
}

// Each patch shows the pattern as it was learnt: that of a head which looks to the other side is
// mirrored, unless the depth fit undoes it.
TEST(SingleLocalDetector, CarriesItsFindBackFromAMirroredPatch) {
  qlf_SingleLocalDetector detector = patternDetector();
  auto& trafo = detector.imageTrafo.as<qlf_PatchImageTrafo>();
  trafo.refGraph.setClone(graphOf({{0, 0}, {32, 0}, {16, 30}}));
  trafo.nodeIdMap.setClone(kbs_IntArr().append(0).append(1));
  trafo.enforcePositivePan = true;
  kim_ByteImage scene = flatPicture(120, 120);
  plant(scene, 30, 50, 6);
  for (const bool depthFit : {false, true}) {
    const kts_Float2DAlt& map = depthFit ? plain : mirrored;
    trafo.depthFit = depthFit;
    const auto inPicture = [&](const kgp_SpatialGraph& upright) {
      kgp_SpatialGraph graph = mapped(upright, map);
      // Mirroring takes the eyes from x = 44 and 76 to 134 and 86. The exchange puts node 0 on the
      // left again, at 86, as in an upright face. The true diagonal goes through the same steps,
      // so its ends are exchanged too.
      if (!depthFit) std::swap(graph.node(0).position, graph.node(1).position);
      return graph;
    };
    kgp_SpatialGraph graph = inPicture(graphOf({{44, 60}, {76, 60}, {60, 90}}));
    // The negative pan together with `enforcePositivePan` is what calls for the mirrored patch.
    graph.principalMat = qde_rotationFromAngles({0, -20, 0}, qde_PAN_FIRST);
    EXPECT_GT(detector.locate(warped(scene, map, 320), graph, graph), 0);
    const kgp_SpatialGraph truth = inPicture(graphOf({{30, 50}, {54, 74}}));
    EXPECT_LT(largestDistance(graph, truth), 3) << depthFit;
    EXPECT_EQ(graph.node(0).id, 0);
  }
}

// With its id exchanged, the eye of a head in profile lies as in the reference graph.
TEST(SingleLocalDetector, LeavesAFindWhereItIsWhenExchangedIdsMirrorNothing) {
  qlf_SingleLocalDetector detector = patternDetector();
  auto& trafo = detector.imageTrafo.as<qlf_PatchImageTrafo>();
  // Nodes 0 and 3 lie 8 to the left and right of the line x = 16 through the other two. In the
  // graph below, node 0 lies 4 to the right of its line x = 44, so once it counts as node 3 it is
  // on the side where the reference has it.
  trafo.refGraph.setClone(graphOf({{8, 0}, {16, 30}, {16, 60}, {24, 0}}));
  trafo.nodeIdMap.setClone(kbs_IntArr().append(0).append(3));
  trafo.enforcePositivePan = true;
  kim_ByteImage scene = flatPicture(120, 120);
  plant(scene, 50, 50, 6);
  kgp_SpatialGraph graph = graphOf({{48, 60}, {44, 90}, {44, 120}});
  graph.principalMat = qde_rotationFromAngles({0, -60, 0}, qde_PAN_FIRST);
  EXPECT_GT(detector.locate(scene, graph, graph), 0);
  EXPECT_LT(largestDistance(graph, graphOf({{50, 50}, {74, 74}})), 3);
}

// Eyes and the root of the nose lie on a line, which looks the same mirrored and upside down.
TEST(SingleLocalDetector, KeepsAFaceUprightWhoseLandmarksLieOnALine) {
  // The planted pattern and the feature must get the same value, or the model would look for
  // something else than the scene shows.
  constexpr int32_t symmetricSigns = 0x6996;
  kim_ByteImage scene = flatPicture(120, 120);
  plant(scene, 48, 48, 6, symmetricSigns);
  const kgp_SpatialGraph face = graphOf({{44, 60}, {76, 60}, {60, 60}});
  qlf_SingleLocalDetector detector = patternDetector();
  detector.feature = objectFrom(greyQuad(symmetricSigns));
  // Two upper corners and the middle of the lower edge. As the pattern itself can't betray a flip,
  // the third node does: upside down it would land near y = 48 instead of 72, far beyond the
  // tolerance of 3.
  detector.refGraph.setClone(graphOf({{0, 0}, {16, 0}, {8, 16}}));
  auto& trafo = detector.imageTrafo.as<qlf_PatchImageTrafo>();
  trafo.refGraph.setClone(face);
  trafo.nodeIdMap.setClone(kbs_IntArr().append(0).append(1));
  trafo.enforcePositivePan = true;
  for (const float pan : {0.0f, -20.0f})
    for (float roll = 0; roll < 6; roll += 0.1f) {
      // The centre of the turn, (60, 60), is also the centre of the pattern and a point on the
      // line of landmarks, so the pattern stays inside the picture at every roll.
      const kts_Float2DAlt map = kts_Float2DAlt().initRotation(roll, {60, 60});
      kgp_SpatialGraph graph = mapped(face, map);
      graph.principalMat = qde_rotationFromAngles({0, pan, 0}, qde_PAN_FIRST);
      EXPECT_GT(detector.locate(warped(scene, map, 120), graph, graph), 0);
      const kgp_SpatialGraph truth = mapped(graphOf({{48, 48}, {72, 48}, {60, 72}}), map);
      EXPECT_LT(largestDistance(graph, truth), 3) << pan << " " << roll;
    }
}

TEST(SingleLocalDetector, LeavesTheGraphOfAFlatPictureAndRefusesEndlessScans) {
  qlf_SingleLocalDetector detector = patternDetector();
  // The result must still be 0 below, so this map may not be applied when nothing was found.
  detector.confMap = objectFrom("qop_LogitSclOp 1.00");  // maps 0 to 0.5
  kgp_SpatialGraph result;
  detector.minScale = 0.5f;
  // With no upper limit on the scale, the size of the picture has to end the scan.
  detector.maxScale = INFINITY;
  for (const int32_t pictureSide : {1, 120}) {
    EXPECT_EQ(detector.locate(flatPicture(pictureSide, pictureSide), eyes(), result), 0);
    EXPECT_TRUE(result.equals(eyes()));
  }
  // This scene does contain patterns, so the 0 is owed to the graph: a single node, with an id
  // that `eyes` lacks. It has to come back untouched although it is also the result.
  kgp_SpatialGraph mouth = graphOf({{60, 90}});
  mouth.node(0).id = 45;
  EXPECT_EQ(detector.locate(sceneWith(corners()), mouth, mouth), 0);
  expectNodes(mouth, {{45, 60, 90}});
  // Each of these values would keep a scan from advancing: a factor of 1 never enlarges, a scale
  // of 0 stays 0 when multiplied, and a stride of 0 stays in place. The search texts must match
  // the padding of the written form, blanks included.
  for (const auto& [from, to] : {std::pair{"scale step =  1.1", "scale step = 1"},
                                 {"min scale =   1", "min scale = 0"},
                                 {"stride =      1", "stride = 0"}}) {
    readFrom(replaced(written(patternDetector()), from, to), detector);
    EXPECT_FATAL(detector.locate(flatPicture(120, 120), eyes(), result)) << to;
  }
}

}  // namespace
