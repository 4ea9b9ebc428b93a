#include "bitfeature/landmark/local_scan_detector.h"

#include <gtest/gtest.h>

#include "bitfeature/bit_models.h"
#include "bitfeature/landmark/advanced_local_scan_detector.h"
#include "kernel/basic/object_set.h"
#include "support/expect_fatal.h"
#include "support/faces.h"
#include "support/stream_forms.h"
#include "tensor/float_mat.h"

namespace {

using Points = std::vector<kts_Float2DVec>;
using Advanced = qbf_AdvancedLocalScanDetector;

// Node i answers to pattern i + 1, which the picture shows a little off its place.
const Points reference = {{30, 30}, {70, 30}, {50, 70}, {90, 70}, {30, 110}};
const Points planted = {{32, 29}, {68, 32}, {51, 72}, {89, 68}, {30, 111}};

kim_ByteImage picture(int32_t scale = 1, size_t patterns = 5) {
  kim_ByteImage image = flatPicture(140 * scale, 140 * scale);
  for (size_t i = 0; i < patterns; ++i)
    plantPattern(image, uint32_t(i + 1), (int32_t(planted[i].x) - 12) * scale,
                 (int32_t(planted[i].y) - 12) * scale, scale);
  return image;
}

Points scaled(Points points, float scale) {
  for (kts_Float2DVec& point : points) point *= scale;
  return points;
}

std::string features(const qbf_BitParam& param = {4, 1}, uint32_t firstSeed = 1) {
  std::vector<std::string> all;
  for (uint32_t i = 0; i < 5; ++i) all.push_back(patternDetectorText(firstSeed + i, param));
  return collectionText(all);
}

template <class Detector>
Detector detectorFor(const Points& nodes = reference) {
  Detector detector;
  detector.patchWidth = detector.patchHeight = patternSide;
  detector.scanWidth = detector.scanHeight = 10;
  detector.refGraph = objectFrom(graphText(nodes));
  for (const kts_Float2DVec& node : nodes) detector.nodes.append(node);
  detector.featureArr = objectFrom(features());
  detector.bitParam = objectFrom(bitParamText(4, 1));
  return detector;
}

kgp_SpatialGraph graphOf(const Points& points) {
  return objectFrom(graphText(points)).as<kgp_SpatialGraph>();
}

// Locates in place and returns the confidence.
float expectLocated(qbf_LocalDetector& detector, const kim_ByteImage& image, const Points& start,
                    const Points& expected, double tolerance = 0.01) {
  kgp_SpatialGraph graph = graphOf(start);
  const float confidence = detector.locate(image, graph, graph);
  for (size_t i = 0; i < expected.size(); ++i) {
    const kts_Float3DVec& found = graph.node(int32_t(i)).position;
    EXPECT_LT((kts_Float2DVec(found.x, found.y) - expected[i]).norm(), tolerance)
        << "node " << i << " at " << found.x << ", " << found.y;
  }
  return confidence;
}

template <class Detector>
class BitLandmarks : public testing::Test {};
using Detectors = testing::Types<qbf_LocalScanDetector, Advanced>;
TYPED_TEST_SUITE(BitLandmarks, Detectors);

TYPED_TEST(BitLandmarks, AnApplicationGetsThePlantedPlaces) {
  qmx_GeneralModule landmarker;
  readModelText(landmarker,
                "qfr_QbfLandmarker 1.00 detector = " + written(detectorFor<TypeParam>()) +
                    " front graph = " + graphText(reference));
  const kim_ByteImage image = picture();
  qmx_DCR record;
  record.putGrayByteImage(image.data(), 140, 140);
  record.setFaceCoordinates(30, 30, 70, 30, 50, 70);
  record >> landmarker;
  const qmx_DCR result = landmarker.out();
  EXPECT_GT(result.confidence(), 0.99f);
  ASSERT_EQ(result.numberOfNodes(), 5);
  EXPECT_NEAR(result.nodeXPosition(3), planted[3].x, 0.01);
  EXPECT_NEAR(result.nodeYPosition(3), planted[3].y, 0.01);
}

TYPED_TEST(BitLandmarks, FollowTheStartGraphsScaleTurnAndMirroring) {
  TypeParam detector = detectorFor<TypeParam>();
  EXPECT_GT(expectLocated(detector, picture(2), scaled(reference, 2), scaled(planted, 2)), 0.99f);

  using Map = kts_Float2DVec (*)(float, float);
  for (const Map map :
       std::initializer_list<Map>{[](float x, float y) { return kts_Float2DVec(139 - y, x); },
                                  [](float x, float y) { return kts_Float2DVec(139 - x, y); }}) {
    const kim_ByteImage upright = picture();
    kim_ByteImage image(140, 140);
    for (int32_t i = 0; i < image.size(); ++i) {
      const kts_Float2DVec to = map(float(i % 140), float(i / 140));
      image(int32_t(to.x), int32_t(to.y)) = upright.data()[i];
    }
    Points start, expected;
    for (const kts_Float2DVec& point : reference) start.push_back(map(point.x, point.y));
    for (const kts_Float2DVec& point : planted) expected.push_back(map(point.x, point.y));
    EXPECT_GT(expectLocated(detector, image, start, expected), 0.99f);
  }
}

TYPED_TEST(BitLandmarks, ConfidenceCountsTheNodesThatWereFound) {
  TypeParam detector = detectorFor<TypeParam>();
  EXPECT_EQ(detector.nodeActivities().size(), 0);
  EXPECT_NEAR(
      expectLocated(detector, picture(1, 3), reference, {planted.begin(), planted.begin() + 3}),
      0.6f, 0.01f);
  EXPECT_LT(detector.nodeActivities()[4], 0);
  EXPECT_EQ(expectLocated(detector, flatPicture(140, 140), reference, {}), 0);
  EXPECT_EQ(expectLocated(detector, flatPicture(1, 1), reference, {}), 0);
}

TYPED_TEST(BitLandmarks, CopyingAModelLeavesTheLastActivitiesAlone) {
  TypeParam detector = detectorFor<TypeParam>();
  expectLocated(detector, picture(), reference, planted);
  TypeParam unused = detector;
  EXPECT_EQ(unused.nodeActivities().size(), 0);
  detector.copy(unused);
  EXPECT_EQ(detector.nodeActivities().size(), 5);
}

TYPED_TEST(BitLandmarks, WithoutRoomOrNodesTheGraphStaysWhereItIs) {
  TypeParam detector = detectorFor<TypeParam>();
  detector.scanWidth = 1000000;
  EXPECT_FATAL(expectLocated(detector, picture(), planted, planted));
  detector.scanWidth = -1000000;
  EXPECT_EQ(expectLocated(detector, picture(), planted, planted), 0);
  EXPECT_EQ(detector.nodeActivities().max(), -1);
  detector.scanWidth = -patternSide;
  EXPECT_EQ(expectLocated(detector, picture(), planted, planted), 0);
  detector.nodes.clear();
  EXPECT_EQ(expectLocated(detector, picture(), planted, planted), 0);
}

TYPED_TEST(BitLandmarks, AShapeModelWithoutDimensionsGivesItsMeanShape) {
  kts_FloatVec mean;
  for (const kts_Float2DVec& point : planted) mean.append(point.x).append(point.y);
  kbs_ObjectSet parts;
  parts.set(2, graphOf(planted));
  parts.set(515, kts_FloatMat(10, 10));
  parts.set(516, mean);
  TypeParam detector = detectorFor<TypeParam>();
  detector.pcaMap.setClone(parts);
  expectLocated(detector, picture(1, 4), reference, planted, 2.5);
}

TYPED_TEST(BitLandmarks, IncompleteModelsAreFatal) {
  for (const auto part : {&TypeParam::refGraph, &TypeParam::featureArr, &TypeParam::bitParam})
    for (const std::string& text :
         {std::string("NULL"), collectionText({patternDetectorText(1)})}) {
      TypeParam detector = detectorFor<TypeParam>();
      detector.*part = objectFrom(text);
      EXPECT_FATAL(expectLocated(detector, picture(), reference, {}));
    }
}

TEST(AdvancedBitLandmarks, AReducedScanStillFindsEveryPixel) {
  Advanced detector = detectorFor<Advanced>(scaled(reference, 2));
  detector.scaleExp = 1;
  detector.scanWidth = detector.scanHeight = 20;
  Points start = scaled(reference, 2);
  for (kts_Float2DVec& point : start) point.x += 1;
  EXPECT_GT(expectLocated(detector, picture(2), start, scaled(planted, 2)), 0.99f);
  detector.sequentialFilter = true;
  EXPECT_FATAL(expectLocated(detector, picture(2), start, {}));
}

TEST(AdvancedBitLandmarks, LevelsCompeteOrFilter) {
  const struct {
    uint32_t firstSeeds[2];
    bool sequential, found;
  } cases[] = {{{1, 50}, false, true},
               {{50, 1}, false, true},
               {{1, 1}, true, true},
               {{1, 50}, true, false},
               {{50, 1}, true, false}};
  for (const auto& test : cases) {
    Advanced detector = detectorFor<Advanced>();
    detector.sequentialFilter = test.sequential;
    detector.bitParam = objectFrom(collectionText({bitParamText(4, 1), bitParamText(3, 0)}));
    detector.featureArr = objectFrom(collectionText(
        {features({4, 1}, test.firstSeeds[0]), features({3, 0}, test.firstSeeds[1])}));
    const float confidence =
        expectLocated(detector, picture(), reference, test.found ? planted : Points());
    EXPECT_NEAR(confidence, test.found ? 1 : 0, 0.01);
  }
}

TEST(AdvancedBitLandmarks, OutliersGoBackToWhereTheyWereExpected) {
  Points nodes = planted;
  nodes[2].x += 4;
  Advanced detector = detectorFor<Advanced>(nodes);
  detector.outlierDistance = 2.5f;
  detector.resetUndetectedPositions = true;
  detector.keepInputNodes = true;
  nodes.push_back({5, 6});
  EXPECT_NEAR(expectLocated(detector, picture(), nodes, nodes), 0.8f, 0.01f);
  EXPECT_EQ(detector.nodeActivities()[2], -1);
}

const std::string noObject = "kbs_ObjectRef to NULL \n";
const std::string shapeModel = "pca map =           " + noObject + "dim pca sub space = 7\n";
const std::string oneNode = "nodes = 1\n\"name\" \"tag\" ( 1, 2 )\n";
std::string partsWith(const std::string& featureArr) {
  return "ref graph =         " + noObject + "feature arr =       " + featureArr +
         "bit param =         " + noObject;
}

TEST(BitLandmarkForms, BinaryHasThePositionsAfterTheGraphAndTheTagsBeforeTheNames) {
  qbf_LocalScanDetector detector;
  expectForm(
      "qbf_LocalScanDetector 1.00\npatch width =       1\npatch height =      2\n"
      "scan width =        3\nscan height =       4\n" +
          partsWith(noObject) + shapeModel + oneNode,
      detector);
  const std::string empty = written(kbs_ObjectRef(), ksm_BINARY);
  EXPECT_TRUE(written(detector, ksm_BINARY)
                  .ends_with(empty + written(detector.nodes, ksm_BINARY) + empty + empty + empty +
                             std::string("\7\0\0\0", 4) + written(detector.nodeTags, ksm_BINARY) +
                             written(detector.nodeNames, ksm_BINARY)));
}

const std::string advancedSizes =
    "patch width =          1\npatch height =         2\nscan width =           3\n"
    "scan height =          4\nscale exp =            5\n";

TEST(BitLandmarkForms, OlderAdvancedVersionsLeaveLaterFieldsAlone) {
  const auto text = [](int32_t version) {
    const auto since = [=](int32_t first, const char* fields) {
      return version >= first ? fields : "";
    };
    return "qbf_AdvancedLocalScanDetector 1.0" + std::to_string(version - 100) + "\n" +
           advancedSizes + since(103, "interpolated warping = false\nwarp scale threshold = 3\n") +
           partsWith(noObject) + since(101, "outlier distance =  6\n") +
           since(102, "sequential filter = true\n") + shapeModel + oneNode +
           since(105, "weighted position =          true\n") +
           since(104, "reset undetected positions = true\nkeep input nodes =           true\n");
  };
  Advanced detector;
  expectForm(text(105), detector);
  for (int32_t version = 100; version < 105; ++version) {
    readFrom(text(version), detector);
    EXPECT_EQ(written(detector), text(105));
  }
}

TEST(BitLandmarkForms, NodesNamedMinusAreDroppedWithTheirFeatures) {
  const auto read = [](const std::string& featureArr) {
    return objectFrom(
        "qbf_AdvancedLocalScanDetector 1.00 " + advancedSizes + partsWith(featureArr) + shapeModel +
        R"(scan nodes: "--" "a" ( 1, 1 ) "-" "b" ( 2, 2 ) "" "c" ( 3, 3 ) end_of_nodes)");
  };
  const std::string first = patternDetectorText(1), third = patternDetectorText(3);
  const std::string all = collectionText({first, "NULL ", third}),
                    kept = collectionText({first, third});
  for (const auto& [before, after] : {std::pair(all, collectionText({kept})),
                                      {collectionText({all, all}), collectionText({kept, kept})}}) {
    const kbs_ObjectRef detector = read(before);
    EXPECT_EQ(written(detector.as<Advanced>().featureArr), written(objectFrom(after)));
    EXPECT_NE(written(detector).find("nodes = 2\n\"--\" \"a\" ( 1, 1 )\n\"\" \"c\" ( 3, 3 )\n"),
              std::string::npos);
  }
  EXPECT_FATAL(read(kept));
  EXPECT_FATAL(read(collectionText({})));
}

}  // namespace
