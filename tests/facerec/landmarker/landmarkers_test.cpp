#include <gtest/gtest.h>

#include "bitfeature/landmark/local_detector.h"
#include "classifier/classifier_modules.h"
#include "cue/maker/advanced_converter.h"
#include "cue/maker/region_classifier.h"
#include "detector/local_detector_combinators.h"
#include "detector/pose_estimator.h"
#include "detector/rotation.h"
#include "facerec/gender/classifier.h"
#include "facerec/gender/qcl_classifier.h"
#include "facerec/landmarker/facade_graph_creator.h"
#include "facerec/landmarker/qbf_landmarker.h"
#include "facerec/landmarker/qde_landmarker.h"
#include "facerec/quality/live_check_module.h"
#include "facerec/quality/quality_filter.h"
#include "image/rgb_byte_image.h"
#include "patchfeature/landmark/local_detector.h"
#include "pipeline/crop_converter.h"
#include "pipeline/motion_cor.h"
#include "pipeline/pos_cor_cnv.h"
#include "pipeline/pose_est.h"
#include "pipeline/spc_grp_cnv.h"
#include "rectfeature/landmark/landmarker.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/make_graph.h"
#include "support/stream_forms.h"

namespace {

kpi_CommonDCR recordWithLandmarks(const kgp_SpatialGraph& landmarks) {
  kpi_CommonDCR record = recordWith(kim_ByteImage(8, 8)).dcr();
  record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = landmarks;
  return record;
}

const kgp_SpatialGraph& facadeOf(const kpi_CommonDCR& record) {
  return record.item<kgp_SpatialGraph>(kpi_FACADE_GRAPH);
}

kgp_SpatialGraph eyes() { return makeGraph({{0, 10, 20}, {1, 30, 20}}); }
kgp_SpatialGraph eyesAndNose() { return makeGraph({{0, 0, 0}, {1, 2, 0}, {9, 1, 1, 1}}); }

// Both move the landmarks one pixel to the right, the second as real ones do: by a warp.
class Shifter : public qde_LocalDetector {
 public:
  explicit Shifter(float confidence) : confidence_(confidence) {}

 private:
  float locateInGrey(const kim_ByteImage&, const kgp_SpatialGraph&,
                     kgp_SpatialGraph& out) override {
    out.translateAll({1, 0, 0});
    return confidence_;
  }
  float confidence_;
};
class BitShifter : public qbf_LocalDetector {
 public:
  explicit BitShifter(float confidence) : confidence_(confidence) {}
  float locate(const kim_ByteImage&, const kgp_SpatialGraph&, kgp_SpatialGraph& out) override {
    out.transform2D(kts_Float2DAlt({1, 0}, {1, 0, 0, 1}), kgp_ALL_NODES);
    return confidence_;
  }

 private:
  float confidence_;
};

class FixedPose : public qde_PoseEstimator {
 public:
  using qde_PoseEstimator::estimate;
  void estimate(const kgp_SpatialGraph&, kts_Float3DMat& rotation) override {
    rotation = qde_rotationFromAngles({0, 45, 0}, qde_PAN_FIRST);
  }
};

TEST(QdeLandmarker, RaisesTheConfidenceWhereThatIsANumberAndAlwaysApproves) {
  const struct {
    float confidence, exponent, result;
  } cases[] = {{0.5f, 2, 0.25f}, {-0.5f, 2, 0.25f}, {-0.5f, 0.5f, -0.5f}};
  for (const auto& [confidence, exponent, result] : cases) {
    qfr_QdeLandmarker landmarker;
    landmarker.detector.object = krt_new<Shifter>(confidence);
    landmarker.confExp = exponent;
    landmarker.processApprovedOnly = false;
    kpi_CommonDCR record = recordWithLandmarks(eyes());
    record.setApproved(false);
    record = landmarker.in(record).out();
    EXPECT_EQ(record.confidence(), result);
    EXPECT_TRUE(record.approved());
    EXPECT_EQ(record.findObject(kpi_POSE_INFO), nullptr);
  }
}

TEST(QdeLandmarker, TakesAColourPictureForAGreyDetector) {
  qfr_QdeLandmarker landmarker;
  landmarker.detector.object = krt_new<Shifter>(1);
  landmarker.allowColor = true;
  kpi_CommonDCR record = recordWithLandmarks(eyes());
  record.setImageCopy(kim_RGBByteImage(8, 8));
  record = landmarker.in(record).out();
  expectNodes(record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH), {{0, 11, 20}, {1, 31, 20}});
}

TEST(QdeLandmarker, WarpsTheFrontGraphOntoTheLandmarksAndGivesItThePose) {
  qfr_QdeLandmarker landmarker;
  landmarker.detector.object = krt_new<Shifter>(1);
  landmarker.poseEstimator.object = krt_new<FixedPose>();
  landmarker.frontGraph.setClone(eyesAndNose());
  kpi_CommonDCR result = landmarker.in(recordWithLandmarks(eyes())).out();
  expectNodes(facadeOf(result), {{0, 11, 20}, {1, 31, 20}, {9, 21, 30}});
  EXPECT_NEAR(result.item<kts_FloatVec>(kpi_POSE_INFO)[1], 45, 1e-4);
  EXPECT_NEAR(qde_anglesFromRotation(facadeOf(result).principalMat, qde_PAN_FIRST).y, 45, 1e-4);

  // Turned by 45 degrees, the nose stands below one eye, and the eyes come closer together.
  landmarker.depthFrontGraph = true;
  result = landmarker.in(recordWithLandmarks(eyes())).out();
  expectNodes(facadeOf(result), {{0, 11, 20}, {1, 31, 20}, {9, 11, 20 + 10 * std::sqrt(2.0f)}});
}

TEST(QdeLandmarker, OldCollectionsBecomeSequences) {
  qpf_LocalDetector part;
  part.patchWidth = 17;
  part.featureArr.setClone(kbs_ObjectArr());
  const auto oldFile = [](const std::string& members) {
    return "qfr_QdeLandmarker 1.01 detector = kbs_ObjectList " + members +
           " end_of_list front graph = NULL conf exp = 3\n";
  };
  qfr_QdeLandmarker landmarker;
  readFrom(oldFile("kbs_ObjectList " + written(part) + " end_of_list " +
                   written(qde_LocalDetectorSequence())),
           landmarker);
  const kbs_ObjectList& members = landmarker.detector.as<qde_LocalDetectorSequence>().sequence;
  ASSERT_EQ(members.size(), 2);
  EXPECT_EQ(members.elementAs<qpf_LocalDetector>(0).patchWidth, 17);
  EXPECT_EQ(landmarker.confExp, 3);
  EXPECT_FATAL(readFrom(oldFile(written(eyes())), landmarker));
}

TEST(QbfLandmarker, RunsACollectionInTurnAndAveragesItsConfidences) {
  qfr_QbfLandmarker landmarker;
  landmarker.frontGraph.setClone(eyesAndNose());
  landmarker.detector.setClone(kbs_ObjectList());
  EXPECT_EQ(landmarker.in(recordWithLandmarks(eyes())).out().confidence(), 0);

  auto& members = landmarker.detector.as<kbs_ObjectList>();
  for (const float confidence : {0.6f, 0.8f})
    members.appendEmpty().object = krt_new<BitShifter>(confidence);
  kgp_SpatialGraph turnedEyes = eyes();
  turnedEyes.principalMat = qde_rotationFromAngles({0, 45, 0}, qde_PAN_FIRST);
  const kpi_CommonDCR result = landmarker.in(recordWithLandmarks(turnedEyes)).out();
  EXPECT_FLOAT_EQ(result.confidence(), 0.7f);
  expectNodes(facadeOf(result), {{0, 12, 20}, {1, 32, 20}, {9, 22, 30}});
  EXPECT_EQ(facadeOf(result).principalMat, kts_Float3DMat::diagonal(1));
  EXPECT_EQ(result.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH).principalMat,
            turnedEyes.principalMat);

  members.appendEmpty().object = krt_new<Shifter>(1);
  EXPECT_FATAL(landmarker.in(recordWithLandmarks(eyes())));
  landmarker.detector.object = krt_new<BitShifter>(-0.25f);
  EXPECT_EQ(landmarker.in(recordWithLandmarks(eyes())).out().confidence(), -0.25f);
}

TEST(FaceModules, LetAPictureWithoutAFacePass) {
  qfr_QdeLandmarker landmarker;
  landmarker.detector.object = krt_new<Shifter>(1);
  qfr_QbfLandmarker bitLandmarker;
  bitLandmarker.detector.object = krt_new<BitShifter>(1);
  qfr_FacadeGraphCreator creator;
  kpi_SpcGrpCnv converter;
  converter.inputReferenceGraph.setClone(eyes());
  converter.outputGraph.setClone(eyesAndNose());
  kpi_RFLandmarker rectLandmarker;
  kpi_PoseEst poseEstimator;
  kpi_PosCorCnv poseCorrection;
  kpi_MotionCor motionCorrection;
  kpi_CrpRszCnv cropper;
  cropper.imageSectionType = kpi_GRAPH_BOUNDING_BOX;
  cropper.actionType = kpi_ENFORCE;
  qfr_QualityFilter qualityFilter;
  qfr_LiveCheckModule liveCheck;
  qfr_AdvancedConverter templateMaker;
  qcl_BinClassifierModule binaryJudge;
  qcl_MultiClassifierModule multiJudge;
  qfh_RegionClassifier regionJudge;
  qgc_Classifier genderJudge;
  qgc_QclClassifier binaryGenderJudge;
  for (kpi_Module* module : std::vector<kpi_Module*>{
           &landmarker, &bitLandmarker, &creator, &converter, &rectLandmarker, &poseEstimator,
           &poseCorrection, &motionCorrection, &cropper, &qualityFilter, &liveCheck, &templateMaker,
           &binaryJudge, &multiJudge, &regionJudge, &genderJudge, &binaryGenderJudge}) {
    module->processApprovedOnly = false;
    kpi_CommonDCR record = recordWith(kim_ByteImage(8, 8)).dcr();
    EXPECT_FATAL(module->in(record)) << module->classId().name;  // nobody has looked for a face
    record.setApproved(false);
    EXPECT_FALSE(module->in(record).out().approved());
    // What a scan leaves that saw no window.
    record.make<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH) = makeGraph({{0, 0, 0}, {1, 0, 0}});
    const auto items = record.items().ids();
    EXPECT_FALSE(module->in(record).out().approved()) << module->classId().name;
    EXPECT_EQ(record.items().ids(), items) << module->classId().name;
  }
}

// The x of each node is its index. Nothing when the face is no longer approved.
std::vector<float> picked(const std::vector<int32_t>& ids, int32_t maxNodes, uint32_t mask = 0) {
  kgp_SpatialGraph landmarks =
      makeGraph({{10, 0, 0}, {11, 1, 0}, {12, 2, 0}, {13, 3, 0}, {11, 4, 0}});
  landmarks.node(1).groupBitField.word |= 1;
  landmarks.node(4).groupBitField.word |= 3;
  qfr_FacadeGraphCreator creator;
  for (const int32_t id : ids) creator.idArr.append(id);
  creator.maxNodes = maxNodes;
  creator.groupBfMask = mask;
  const kpi_CommonDCR result = creator.in(recordWithLandmarks(landmarks)).out();
  std::vector<float> indices;
  if (!result.approved()) return indices;
  for (const kts_Float2DVec& point : facadeOf(result).cluster2D(kgp_ALL_NODES))
    indices.push_back(point.x);
  return indices;
}

TEST(FacadeGraphCreator, PicksTheListedNodesAndFillsUp) {
  EXPECT_EQ(picked({12, 10, 11}, 3), (std::vector<float>{2, 0, 1}));
  EXPECT_EQ(picked({13}, 9), (std::vector<float>{3, 1, 2, 0, 4}));
  EXPECT_EQ(picked({}, 2), (std::vector<float>{0, 1}));
  EXPECT_EQ(picked({11}, 1, 3), (std::vector<float>{4}));
  EXPECT_EQ(picked({10}, 3, 1), std::vector<float>());
  EXPECT_EQ(picked({10, 99}, 3), std::vector<float>());
  EXPECT_EQ(picked({10, 11, 12, 13, 11, 11}, 9), std::vector<float>());
  EXPECT_FATAL(picked({10, 11}, 1));
}

TEST(FacadeGraphCreator, WarpsAGraphOfItsOwnAndBoxesTheLandmarks) {
  qfr_FacadeGraphCreator creator;
  creator.outGraphRef.setClone(eyesAndNose());
  const kpi_CommonDCR result =
      creator.in(recordWithLandmarks(makeGraph({{0, 10, 20}, {1, 30, 20}, {45, 20, 50}}))).out();
  expectNodes(facadeOf(result), {{0, 10, 20}, {1, 30, 20}, {9, 20, 30}});
  EXPECT_EQ(*result.facadeBoundingBox(), kts_FloatRect(10, 20, 30, 50));

  // One common landmark shows no size.
  const kpi_CommonDCR moved =
      creator.in(recordWithLandmarks(makeGraph({{9, 20, 30}, {45, 20, 50}}))).out();
  ASSERT_TRUE(moved.approved());
  expectNodes(facadeOf(moved), {{0, 19, 29}, {1, 21, 29}, {9, 20, 30}});

  const kpi_CommonDCR strange = creator.in(recordWithLandmarks(makeGraph({{45, 20, 50}}))).out();
  EXPECT_FALSE(strange.approved());
  EXPECT_EQ(strange.findObject(kpi_FACADE_GRAPH), nullptr);
}

}  // namespace
