/*
 * Checks a detector that moves graph nodes onto patterns in a picture, along with the eigen shape
 * map and the functions that pick the best half of a score list. Models are put together as text
 * from head(), node lines and closing fields, then read with objectFrom() or readFrom(), while
 * pictures get the planted pattern at chosen centres. The usual start graph is the corner square
 * shifted by 30 pixels, so expected positions are start positions plus a planted offset. Most
 * behaviour is then probed by changing model fields before locate() and reading the graph and the
 * confidences.
 */
#include "patchfeature/landmark/local_detector.h"

#include <gtest/gtest.h>

#include "detector/best_half.h"
#include "kernel/basic/object_set.h"
#include "patchfeature/landmark/eigen_shape_map.h"
#include "patchfeature/planted.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/make_vec.h"

namespace {

const std::vector<PlacedNode> corners = {{0, 0, 0}, {1, 60, 0}, {2, 0, 60}, {3, 60, 60}};

// The text stops after the outlier distance because the fields that follow differ between
// versions. Callers append them in the order their version needs.
std::string head(const std::string& version, int32_t features) {
  return "qpf_LocalDetector " + version +
         "\npatch width =          24\npatch height =         24\nscan width =           14\n"
         "scan height =          14\ninterpolated warping = true\nwarp scale threshold = 2\n"
         "ref graph =         kbs_ObjectRef to " +
         written(makeGraph(corners)) + "\nfeature arr =       kbs_ObjectRef to " +
         collectionText(std::vector(features, patternFeature())) + "\noutlier distance =  -1\n";
}
const std::string upperNodes = "\"a\" \"b\" \"c\" ( 0, 0 )\n\"\" \"d\" \"e\" ( 60, 0 )\n";
const std::string lowerNodes = "\"f\" \"g\" \"h\" ( 0, 60 )\n\"i\" \"-\" \"k\" ( 60, 60 )\n";
const std::string flags =
    "weighted position =          false\nreset undetected positions = false\n"
    "keep input nodes =           false\n";
const std::string contrast = "compact features =           false\nmin contrast =               5\n";
const std::string pose = "ref pose =                   ( 0, 20, 0 )\n";

// The count goes into both the feature array and the node count, so the nodes passed in must hold
// that many lines.
std::string detector(int32_t count = 4, const std::string& nodes = upperNodes + lowerNodes) {
  return head("1.03", count) +
         "shape map =         kbs_ObjectRef to NULL \nnodes = " + std::to_string(count) + "\n" +
         nodes + flags + contrast + pose;
}

kgp_SpatialGraph startGraph(float scale = 1) {
  std::vector<PlacedNode> start;
  // The shift comes before the scaling: corner (60, 60) becomes (90, 90) at scale 1 and (180, 180)
  // at scale 2, in step with pictureOf.
  for (const auto& [id, x, y, z] : corners)
    start.push_back({id, (x + 30) * scale, (y + 30) * scale});
  return makeGraph(start);
}

kim_ByteImage pictureOf(const std::vector<PlacedNode>& centres, int32_t scale = 1) {
  kim_ByteImage picture = flatPicture(130 * scale, 130 * scale);
  // Half of the 24-pixel side is taken off because plant wants the upper left corner. A centre of
  // 33 at scale 2 gives left = 42 and side = 48, so the middle lies at 66.
  for (const auto& [id, x, y, z] : centres)
    plant(picture, (int32_t(x) - 12) * scale, (int32_t(y) - 12) * scale, 24 * scale);
  return picture;
}

TEST(PatchLocalDetector, MovesEachNodeOntoItsPatternAtTwoSizes) {
  // Against the start graph the offsets are (3, -2), (-3, 1), (0, 4) and (2, 0). No common shift
  // explains them, so the nodes have to be moved individually.
  const std::vector<PlacedNode> planted = {{0, 33, 28}, {1, 87, 31}, {2, 30, 94}, {3, 92, 90}};
  for (const int32_t scale : {1, 2}) {
    qpf_LocalDetector model(*objectFrom(detector()).object);
    model.weightedPosition = model.compactFeatures = scale == 2;
    kgp_SpatialGraph graph = startGraph(float(scale));
    // The same graph is passed as start and as result, so locate must cope with writing over its
    // own input.
    EXPECT_NEAR(model.locate(pictureOf(planted, scale), graph, graph), 0.96, 0.01);
    EXPECT_NEAR(graph.principalMat.m00, 0.9397, 1e-3);  // the cosine of the pan
    // Scaling about the origin by 1 / scale brings both passes back to the coordinates of the
    // planted list.
    graph.scaleAroundCenter(1.0f / float(scale), {}, graph, kgp_ALL_NODES);
    expectNodes(graph, planted, 0.6f);
    // A model with compact features no longer names qpf_RectFeature when written after locate, and
    // one without them still does.
    EXPECT_EQ(written(model).find("qpf_RectFeature") == std::string::npos, model.compactFeatures);
    EXPECT_EQ(model.locate(flatPicture(130, 130), graph, graph), 0);
  }
}

// Its window reaches 6 pixels farther down than the pattern, so its centre lies 3 pixels lower.
TEST(PatchLocalDetector, PlacesNodesAtTheCentreOfAWindowThatIsNotSquare) {
  qpf_LocalDetector model(*objectFrom(detector()).object);
  // The pattern feature numbers its table corners as row * 25 + column, which depends on the width
  // alone, so it still matches the upper 24 rows. The window's middle is then 15 rows below its
  // top instead of 12.
  model.patchHeight = 30;
  kgp_SpatialGraph result;
  model.locate(pictureOf({{0, 30, 30}, {1, 90, 30}, {2, 30, 90}, {3, 90, 90}}), startGraph(),
               result);
  expectNodes(result, {{0, 30, 33}, {1, 90, 33}, {2, 30, 93}, {3, 90, 93}}, 0.1f);
}

// The application knows roughly where the two upper nodes are. The search adds the other two.
qmx_DCR landmarksFor(const std::string& detectorText, const kim_ByteImage& picture, float scale) {
  qmx_GeneralModule landmarker;
  readModelText(landmarker, "qfr_QdeLandmarker 1.00 detector = " + detectorText +
                                " front graph = " + written(makeGraph(corners)));
  qmx_DCR record = recordWith(picture);
  constexpr float unknown = 1e11f;
  record.setFaceCoordinates(30 * scale, 30 * scale, 90 * scale, 30 * scale, unknown, unknown);
  return (record >> landmarker).out();
}

TEST(PatchLocalDetector, ServesAnApplicationInALandmarker) {
  const std::vector<PlacedNode> planted = {{0, 33, 28}, {1, 87, 31}, {2, 30, 94}, {3, 92, 90}};
  // Old files give the detector in parts, which are merged.
  const std::string inParts =
      collectionText({collectionText({detector(2, upperNodes), detector(2, lowerNodes)})});
  // Each part brings two features and two nodes, so the merged model has four of each and must
  // give the same landmarks as the whole one.
  for (const std::string& text : {detector(), inParts})
    for (const float scale : {1.0f, 2.0f}) {
      const qmx_DCR result = landmarksFor(text, pictureOf(planted, int32_t(scale)), scale);
      EXPECT_GT(result.confidence(), 0.9f);
      for (const PlacedNode& node : planted)
        EXPECT_TRUE(nodeLiesAt(result, node.id, node.x * scale, node.y * scale, 0.8f * scale));
    }

  // Sides of 1 and 20 are smaller than the 24-pixel patch, and the given coordinates lie outside
  // such pictures.
  for (const int32_t side : {1, 20, 130})
    EXPECT_EQ(landmarksFor(detector(), flatPicture(side, side), 1).confidence(), 0) << side;

  // In turn: four nodes with three features, a missing feature, and a shape map of the wrong
  // class.
  const std::string broken[] = {
      replaced(detector(3), "nodes = 3", "nodes = 4"),
      replaced(detector(), patternFeature(), "NULL"),
      replaced(detector(), "kbs_ObjectRef to NULL", patternFeature()),
  };
  for (const std::string& text : broken) EXPECT_FATAL(landmarksFor(text, pictureOf(planted), 1));
}

TEST(PatchLocalDetector, ANodeThatIsNotFoundFollowsTheOthersOrStays) {
  // The three planted nodes all moved by (3, 2). Node 3 has no pattern, so it is carried from (90,
  // 90) to (93, 92) by the others, while its negative confidence still marks it as not found.
  std::vector<PlacedNode> planted = {{0, 33, 32}, {1, 93, 32}, {2, 33, 92}};
  const kim_ByteImage picture = pictureOf(planted);
  qpf_LocalDetector model(*objectFrom(detector()).object);
  kgp_SpatialGraph start = startGraph(), result;
  model.locate(picture, start, result);
  planted.push_back({3, 93, 92});
  expectNodes(result, planted, 0.1f);
  EXPECT_LT(model.confidences()[3], 0);

  // With these flags the lost node returns to its start position, and node 99, which the model
  // doesn't know, is kept in the result.
  model.resetUndetectedPositions = model.keepInputNodes = true;
  start.appendNode()->id = 99;
  model.locate(picture, start, result);
  planted.back() = {3, 90, 90};
  planted.push_back({99, 0, 0});
  expectNodes(result, planted, 0.1f);
}

TEST(PatchLocalDetector, DistrustsOutliers) {
  qpf_LocalDetector model(*objectFrom(detector()).object);
  // Nodes 0 to 2 are found exactly at their start, while node 3 is found (5, 4) away, about 6.4
  // pixels. That exceeds 2.5, so the find is discarded and the node goes where the others put it.
  model.outlierDistance = 2.5f;
  kgp_SpatialGraph result;
  model.locate(pictureOf({{0, 30, 30}, {1, 90, 30}, {2, 30, 90}, {3, 95, 94}}), startGraph(),
               result);
  EXPECT_EQ(model.confidences()[3], -1);
  expectNodes(result, {{0, 30, 30}, {1, 90, 30}, {2, 30, 90}, {3, 90, 90}}, 0.1f);
}

TEST(PatchLocalDetector, GivesUpOnASenselessStartAndSurvivesFewNodes) {
  kgp_SpatialGraph start = startGraph(), result;
  // With no node or a single one, even an empty picture must give confidence 0 and not end the
  // program.
  for (const std::string& text : {detector(0, ""), detector(1, "\"\" \"\" \"\" ( 0, 0 )")})
    EXPECT_EQ(objectFrom(text).as<qpf_LocalDetector>().locate(flatPicture(0, 0), start, result), 0);

  qpf_LocalDetector model(*objectFrom(detector()).object);
  model.nodes[1].x = 1e6f;
  EXPECT_FATAL(model.locate(pictureOf({}), start, result));
  // Unlike the huge coordinate above, NaN isn't fatal: the result is the unchanged start graph,
  // with confidence -1 for the nodes.
  model.nodes[1].x = NAN;
  EXPECT_EQ(model.locate(pictureOf({}), start, result), 0);
  EXPECT_EQ(written(result), written(start));
  EXPECT_EQ(model.confidences()[0], -1);

  model.featureArr.clear();
  EXPECT_FATAL(qpf_LocalDetector(model).locate(pictureOf({}), start, result));
}

TEST(PatchLocalDetector, ReadsItsOlderFormsAndDropsMarkedNodes) {
  const std::string marked = "\"-\" \"x\" \"y\" ( 7, 7 )\n";
  const std::string nodes = upperNodes + lowerNodes;
  const std::string noPca = "pca map = NULL dim pca sub space = 0 ";
  // The marked node stands third in the first form, and its feature must go with it, hence five
  // features there and three in the last form's second part. Only a "-" in the first string marks
  // a node: the last line of lowerNodes has one in second place and stays.
  const std::string forms[] = {
      head("1.00", 5) + noPca + "scan nodes:" + upperNodes + marked + lowerNodes + "end_of_nodes " +
          flags,
      head("1.01", 4) + noPca + "nodes = 4" + nodes + flags + contrast,
      head("1.02", 4) + "shape map = NULL nodes = 4" + nodes + flags + contrast,
      "qpf_LocalDetector 1.00 kbs_ObjectList " + detector(2, upperNodes) +
          detector(3, marked + lowerNodes) + "end_of_list " + flags + contrast +
          "shape map = NULL " + pose,
  };
  qpf_LocalDetector model;
  readFrom(detector(), model);
  const std::string expected = written(model);
  EXPECT_EQ(expected.substr(expected.find("outlier")),
            detector().substr(detector().find("outlier")));
  expectForm(expected, model);
  // One model takes the forms in turn, so reading must replace the previous nodes and features
  // instead of adding to them.
  for (const std::string& form : forms) {
    readFrom(form, model);
    EXPECT_EQ(written(model), expected);
  }
  EXPECT_FATAL(model.merge(qpf_LocalDetector()));
}

// A square whose first deformation lifts node 0, and whose second moves it sideways.
std::string pcaMap() {
  kbs_ObjectSet parts;
  parts.set(2, makeGraph(corners));
  // The coordinates alternate x and y in node order, so entry 1 is the y of node 0 and entry 0 its
  // x.
  parts.set(515, makeMat({{0, 1, 0, 0, 0, 0, 0, 0}, {1, 0, 0, 0, 0, 0, 0, 0}}));
  parts.set(516, makeVec({0, 0, 60, 0, 0, 60, 60, 60}));
  return written(parts);
}

TEST(EigenShapeMap, KeepsOnlyTheLeadingDeformationsAndAddsMissingNodes) {
  const kbs_ObjectRef model = objectFrom(head("1.00", 0) + "pca map = " + pcaMap() +
                                         " dim pca sub space = 1 nodes = 0 " + flags);
  auto& shape = model.as<qpf_LocalDetector>().shapeMap.as<qpf_EigenShapeMap>();

  // Twice the size and shifted. No rigid map takes up any of the shear.
  const kgp_SpatialGraph sheared =
      makeGraph({{0, 104, 104}, {1, 224, 96}, {2, 96, 224}, {3, 216, 216}});
  kgp_SpatialGraph result;
  shape.map(sheared, result);
  // The undeformed square would lie at 100 and 220. Only the first deformation counts, so node 0
  // keeps its 4 pixels in y and loses those in x.
  expectNodes(result, {{0, 100, 104}, {1, 220, 100}, {2, 100, 220}, {3, 220, 220}}, 0.6f);
  shape.subDim = 0;
  shape.map(sheared, result);
  // A subDim of 0 sets no limit: both deformations count, and node 0 keeps x and y.
  expectNodes(result, {{0, 104, 104}, {1, 220, 100}, {2, 100, 220}, {3, 220, 220}}, 0.6f);

  // Nodes are matched by id and not by order. Node 2 is filled in from the shape at (10, 70), and
  // the unknown node 9 isn't expected back.
  result = makeGraph({{3, 70, 70}, {9, 0, 0}, {0, 10, 10}, {1, 70, 10}});
  shape.map(result, result);
  expectNodes(result, {{0, 10, 10}, {1, 70, 10}, {2, 10, 70}, {3, 70, 70}}, 0.01f);
  // Four nodes need eight coordinates in each deformation, so a row of six must end the program.
  shape.eigenMat[1].resize(6);
  EXPECT_FATAL(shape.map(sheared, result));
}

TEST(BestHalf, KeepsTheFoundNodesAndAtLeastHalf) {
  const auto list = [](const kbs_IntArr& indices) {
    return std::vector(indices.begin(), indices.end());
  };
  const kts_FloatVec scores = makeVec({0, 0.9f, -0.5f, 0.3f, -0.3f});
  // Half of five is rounded up to three, best first, so the score of 0 is taken too. The variant
  // above zero leaves it out.
  EXPECT_EQ(list(qde_bestHalf(scores)), (std::vector{1, 3, 0}));
  EXPECT_EQ(list(qde_bestHalfAboveZero(scores)), (std::vector{1, 3}));
  EXPECT_EQ(list(qde_bestHalf(makeVec({-3, -1, -2, -4}))), (std::vector{1, 2}));
  // The two positive scores add up to 1.2, and 1.2 divided by half the count, 2.5, is 0.48.
  EXPECT_FLOAT_EQ(qde_foundNodesConfidence(scores), 0.48f);
}

}  // namespace
