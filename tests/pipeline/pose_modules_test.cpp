#include "detector/rotation.h"
#include "image/image_info.h"
#include "image/rgb_byte_image.h"
#include "pipeline/motion_cor.h"
#include "pipeline/pos_cor_cnv.h"
#include "pipeline/pose_est.h"
#include "pipeline/spc_grp_cnv.h"
#include "pipeline/triangle_pose.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"

namespace {

kpi_CommonDCR recordWith(const kgp_SpatialGraph& graph) {
  return recordOf(kim_ByteImage(100, 100), graph);
}

kgp_SpatialGraph& graphOf(const kpi_CommonDCR& record) {
  return record.item<kgp_SpatialGraph>(kpi_MAIN_SPATIAL_GRAPH);
}

kpi_PoseEst poseEst(bool withTriangles, float deviation) {
  kpi_PoseEst module;
  module.referenceGraph.setClone(masterFace());
  if (withTriangles) module.triangleArr.append({0, 1, 8}).append({2, 5, 9}).append({0, 0, 0});
  module.maximalAverageNodeDeviation = deviation;
  return module;
}

// Nothing but the positions in the picture tells the pose.
kgp_SpatialGraph turnedFace(const kts_Float3DVec& angles) {
  kts_Float3DMat pose = qde_rotationFromAngles(angles, qde_PAN_FIRST);
  kgp_SpatialGraph graph = masterFace(pose *= 20, {50, 50, 0});
  for (int32_t i = 0; i < graph.nodeCount(); ++i) graph.node(i).position.z = 0;
  graph.principalMat = {};
  return graph;
}

void expectAngles(qmx_Module& module, const kgp_SpatialGraph& graph, const kts_Float3DVec& angles) {
  kpi_CommonDCR record = recordWith(graph);
  record.make<kbs_FloatArr>(kpi_POSE_INFO).append(1).append(2).append(3);  // by a finder
  const qmx_DCR result = (qmx_DCR(record) >> module).out();
  kts_Float3DVec found;
  ASSERT_TRUE(result.getPoseAngles(&found.x, &found.y, &found.z));
  EXPECT_LT((found - angles).norm(), 0.1) << found.x << " " << found.y << " " << found.z;
  EXPECT_NEAR(std::cbrt(graphOf(result.dcr()).principalMat.det()), 20, 0.05);
}

TEST(PoseEst, GivesBackTheAnglesOfATurnedFace) {
  for (const kpi_PoseEst& estimator : {poseEst(true, 0), poseEst(true, 0.5f), poseEst(false, 0)}) {
    qmx_GeneralModule module = asModel(estimator);
    for (const kts_Float3DVec angles : {kts_Float3DVec(10, -25, 5), {-20, 15, -40}, {0, 30, 0}})
      expectAngles(module, turnedFace(angles), angles);
  }
}

TEST(PoseMean, LiesBetweenItsPoses) {
  const auto rotation = [](const kts_Float3DVec& angles) {
    return qde_rotationFromAngles(angles, qde_PAN_FIRST);
  };
  const kts_Float3DMat left(0, 0, 1, 0, 1, 0, -1, 0, 0), right(0, 0, -1, 0, 1, 0, 1, 0, 0);
  const struct {
    const char* name;
    kts_Float3DMat first, second, mean;
  } cases[] = {
      {"upright", rotation({0, 0, -4}), rotation({0, 0, 8}), rotation({0, 0, 2})},
      {"upside down", rotation({0, 0, 178}), rotation({0, 0, -170}), rotation({0, 0, 184})},
      {"to the side", rotation({0, 85, 0}), rotation({0, 99, 0}), rotation({0, 92, 0})},
      {"one profile", left, left, left},
      {"other profile", right, right, right},
  };
  for (const auto& [name, first, second, mean] : cases) {
    kpi_PoseMean poses;
    poses.add(first, 1, 2);
    poses.add(second, 1, 2);
    const kts_Float3DMat found = poses.pose();
    for (const kts_Float3DVec& axis : {kts_Float3DVec(1, 0, 0), {0, 1, 0}, {0, 0, 1}})
      EXPECT_LT((found.map(axis) - mean.map(axis)).norm(), 1e-3) << name;
  }
}

TEST(PoseEst, TrianglesIgnoreAStrayLandmarkAndMatchEachGraphAnew) {
  kpi_PoseEst estimator = poseEst(true, 0);
  estimator.evaluationGroupMask = 0x80000000;
  qmx_GeneralModule module = asModel(estimator);
  kgp_SpatialGraph graph = turnedFace({10, -25, 5});
  graph.node(3).position.x += 500;
  graph.node(3).groupBitField = 1;
  expectAngles(module, graph, {10, -25, 5});

  kgp_SpatialGraph fewer;
  for (const int32_t i : {9, 7, 5, 2}) *fewer.appendNode() = graph.node(i);
  expectAngles(module, fewer, {10, -25, 5});
}

TEST(PoseEst, LeavesTheIdentityAndTheFindersPoseWhenNothingFits) {
  kpi_PoseEst module = poseEst(false, 0);
  module.referenceGraph.setClone(makeGraph({{0, 0, 0}, {1, 2, 0}, {9, 1, 1}}));
  for (const kgp_SpatialGraph& graph : {turnedFace({0, 0, 30}), makeGraph({{77, 1, 1}})}) {
    kpi_CommonDCR record = recordWith(graph);
    record.make<kbs_FloatArr>(kpi_POSE_INFO);
    record = module.in(record).out();
    EXPECT_TRUE(graphOf(record).principalMat == kts_Float3DMat::diagonal(1));
    EXPECT_NE(record.findObject(kpi_POSE_INFO), nullptr);
  }
  module.triangleArr.append({0, 1, 3});
  EXPECT_FATAL(module.in(recordWith(turnedFace({}))));
}

TEST(PoseEst, ReadsItsOldForm) {
  kpi_PoseEst module;
  readFrom(R"(kpi_PoseEst kpi_PoseEst version = 2.00
      in graph id = kpi_TEMP_SPATIAL_GRAPH  out graph id = kpi_MAIN_SPATIAL_GRAPH
      select group mask = 0X1  evaluation group mask = 0X2  pose estimation mode = LinearRansac
      reference graph data: )" +
               written(masterFace()) + R"(
      triangle arr = kts_Int3DVecArr size = 1 ( ( 0, 1, 8 ) )
      trafo threshold = 7  maximal average node deviation = 3)",
           module);
  EXPECT_EQ(module.maximalAverageNodeDeviation, 3);
  EXPECT_NE(written(module).find("\nevaluation group mask =          0X2\n"), std::string::npos);
}

// Finds the landmarks where the test says, and notes where they were offered.
class Landmarker : public kpi_Module {
 public:
  kgp_SpatialGraph found, offered;

 protected:
  void inProcess() override {
    offered = graphOf(record_);
    graphOf(record_) = found;
  }
};

class MotionCor : public testing::Test {
 protected:
  MotionCor() {
    module.processModule.link.object = landmarker;
    module.factor = 0.5f;
    landmarker->found = triangleAt(0);
  }

  static kgp_SpatialGraph triangleAt(float x) {
    return makeGraph({{0, x, 0}, {1, x + 10, 0}, {2, x, 10}});
  }

  // Each frame starts from the result of the last. Returns where the first node was expected.
  float frame(const kgp_SpatialGraph& truth, double time = 0) {
    record = recordWith(landmarker->found);
    record.setAcquisitionTime(time);
    landmarker->found = truth;
    module.in(record).out();
    return landmarker->offered.node(0).position.x;
  }

  kpi_MotionCor module;
  krt_TmplPtr<Landmarker> landmarker = krt_new<Landmarker>();
  kpi_CommonDCR record;
};

TEST_F(MotionCor, PredictsFromTheThirdFrameOfASequence) {
  EXPECT_EQ(frame(triangleAt(4)), 0);
  EXPECT_EQ(frame(triangleAt(8)), 4);
  EXPECT_EQ(frame(triangleAt(16)), 8 + 2);
  EXPECT_EQ(frame(triangleAt(20)), 16 + 4);
  EXPECT_EQ(record.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).boundingBox.vecMin.x, 20);
  module.reset();
  EXPECT_EQ(frame(triangleAt(24)), 20);
}

TEST_F(MotionCor, ScalesByTheIntervalsOfTheFrames) {
  module.useTimeStamps = true;
  frame(triangleAt(4), 1);
  frame(triangleAt(8), 2);
  EXPECT_EQ(frame(triangleAt(12), 5), 8 + 3 * 2);
  EXPECT_EQ(frame(triangleAt(16), 5), 12 + 2);
}

TEST_F(MotionCor, StartsAnewWhenTheNodesChange) {
  for (const float x : {4.0f, 8.0f, 12.0f}) frame(triangleAt(x));
  frame(makeGraph({{0, 16, 0}}));
  EXPECT_EQ(frame(makeGraph({{0, 20, 0}})), 16);
  EXPECT_EQ(frame(makeGraph({{0, 24, 0}})), 22);
}

TEST_F(MotionCor, SpreadsAStrayMotionOverAllNodesUnlessTheyLieOnALine) {
  module.estimateCollectiveMotion = true;
  for (const float height : {10.0f, 0.0f}) {
    module.reset();
    const auto square = [&](float x) {
      return makeGraph({{0, x, 0}, {1, 10, 0}, {2, 0, height}, {3, 10, height}});
    };
    frame(square(0));
    frame(square(8));
    EXPECT_NEAR(frame(square(8)), height > 0 ? 8 + 3 : 8 + 4, 1e-4);
  }
}

TEST_F(MotionCor, ReadsItsOldForm) {
  module.estimateCollectiveMotion = true;
  readFrom(R"(kpi_MotionCor kpi_MotionCor version = 2.00
      in image info id = kpi_MAIN_IMAGE_INFO  out image info id = kpi_UNUSED
      in graph id = kpi_MAIN_SPATIAL_GRAPH  out graph id = kpi_MAIN_SPATIAL_GRAPH
      select group mask = 0X1  motion correction mode = FlxMomentum
      factor = 0.25  use time stamps = true
      process module )" +
               written(kpi_PosCorCnv()),
           module);
  EXPECT_EQ(module.factor, 0.25f);
  EXPECT_FALSE(module.estimateCollectiveMotion);
  EXPECT_TRUE(module.processModule.equals(kpi_PosCorCnv()));
}

TEST(PosCorCnv, TurnsPictureAndLandmarksUpright) {
  kgp_SpatialGraph graph = makeGraph({{0, 30, 50}, {1, 70, 50}});
  graph.rotateAroundCenter(0.5, {50, 50, 0}, graph, kgp_ALL_NODES);
  kim_ByteImage image(100, 100);
  for (int32_t y = 57; y <= 62; ++y) std::fill_n(&image(65, y), 6, 200);  // around the second eye

  const kpi_CommonDCR result = kpi_PosCorCnv().in(recordOf(image, graph)).out();
  expectNodes(graphOf(result), {{0, 30, 50}, {1, 70, 50}}, 1e-3f);
  EXPECT_NEAR(result.item<kim_ByteImage>(kpi_MAIN_BYTE_IMAGE)(70, 50), 200, 1);
  const auto& info = result.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO);
  EXPECT_NEAR(info.principalMatrix.rollAngle(), 0, 1e-5);
  EXPECT_NEAR(info.boundingBox.width(), 40, 1e-3);

  graph.translateAll({50, 0, 0});
  EXPECT_TRUE(graphOf(kpi_PosCorCnv().in(recordOf(image, graph)).out()).equals(graph));
}

TEST(PosCorCnv, DropsColoursAndPoseOnlyWhenTheFaceIsTurned) {
  for (const float roll : {0.0f, 30.0f}) {
    kgp_SpatialGraph graph = makeGraph({{0, 30, 50}, {1, 70, 50}});
    graph.principalMat = qde_rotationFromAngles({0, 0, roll}, qde_PAN_FIRST);
    for (const kpi_ObjectId out : {kpi_MAIN_BYTE_IMAGE, kpi_TEMP_IMAGE}) {  // the same picture
      kpi_CommonDCR record = recordOf(kim_RGBByteImage(100, 100), graph);
      record.itemRef(kpi_TEMP_IMAGE).object = record.object(kpi_MAIN_BYTE_IMAGE);
      record.make<kbs_FloatArr>(kpi_POSE_INFO).append(0).append(0).append(roll);

      kpi_PosCorCnv module;
      module.outImageId = out;
      const kpi_CommonDCR result = module.in(record).out();
      EXPECT_EQ(result.findObject(kpi_MAIN_UV_IMAGE) == nullptr, roll != 0);
      EXPECT_EQ(result.findObject(kpi_POSE_INFO) == nullptr, roll != 0);
    }
  }
}

TEST(SpcGrpCnv, CarriesAnotherLayoutOntoTheFace) {
  kpi_SpcGrpCnv module;
  readFrom(R"(kpi_SpcGrpCnv kpi_SpcGrpCnv version = 2.00
      in spatial graph id = kpi_MAIN_SPATIAL_GRAPH  out spatial graph id = kpi_MAIN_SPATIAL_GRAPH
      out image info id = kpi_MAIN_IMAGE_INFO
      input reference graph data: )" +
               written(makeGraph({{0, 0, 0}, {1, 2, 0}})) +
               "output graph data: " + written(makeGraph({{7, 1, 0}, {8, 1, 2}, {9, 2, 0}})),
           module);
  kgp_SpatialGraph graph = makeGraph({{5, 10, 10}, {6, 30, 10}});
  graph.principalMat.m01 = 0.25f;

  const kpi_CommonDCR result = module.in(recordWith(graph)).out();
  EXPECT_TRUE(result.approved());
  expectNodes(graphOf(result), {{7, 20, 10}, {8, 20, 30}, {9, 30, 10}});
  EXPECT_TRUE(graphOf(result).principalMat == graph.principalMat);
  EXPECT_NEAR(result.item<kim_ImageInfo>(kpi_MAIN_IMAGE_INFO).boundingBox.height(), 20, 1e-4);

  const kpi_CommonDCR refused = module.in(recordWith(makeGraph({{5, 10, 10}}))).out();
  EXPECT_FALSE(refused.approved());
  expectNodes(graphOf(refused), {{5, 10, 10}});
}

}  // namespace
