/*
 * Tests the smoothing of single numbers over time and of whole head poses built on it. A pose
 * filter takes a confidence, a time and a landmark graph, smooths the parts of the pose for which
 * it has a scalar filter, and writes its reference graph in the smoothed pose to the output. Both
 * kinds of pose filter, spatial and planar, go through the same steps.
 */
#include "detector/angles.h"
#include "detector/rotation.h"
#include "facerec/tracker/pose_filter.h"
#include "facerec/tracker/scalar_filter.h"
#include "graph/graph_pair.h"
#include "support/face_record.h"

namespace {

qtr_KalmanScalarFilter kalman(const kts_Float3DVec& start, float noise) {
  qtr_KalmanScalarFilter filter;
  filter.pInit = start;
  filter.r = noise;
  return filter;
}

kgp_SpatialGraph head(const kts_Float3DVec& angles, float x) {
  kts_Float3DMat pose = qde_rotationFromAngles(angles, qde_PAN_FIRST);
  return masterFace(pose *= 10, {x, 50, 0});
}

TEST(KalmanScalarFilter, AveragesAConstantAndLearnsARate) {
  qtr_KalmanScalarFilter constant = kalman({1, 0, 0}, 1);
  constant.reset();
  // With no variance for the rate, the filter is a running mean: 2, then 6 / 2, then 15 / 3. The
  // last value has twice the noise and so half the weight: (15 + 6) / 3.5 = 6.
  EXPECT_EQ(constant.filter(0, 2), 2);
  EXPECT_FLOAT_EQ(constant.filter(1, 4), 3);
  EXPECT_FLOAT_EQ(constant.filter(2, 9), 5);
  EXPECT_FLOAT_EQ(constant.filter(3, 12, 2), 6);  // It counts half.

  // The large initial variance of the rate lets two samples settle the slope. They lie on 5 + 3 *
  // time, which is 18.5 at 4.5.
  qtr_KalmanScalarFilter moving = kalman({1, 1000, 0}, 1);
  moving.reset();
  for (const float time : {0.0f, 0.5f}) moving.filter(time, 5 + 3 * time);
  EXPECT_NEAR(moving.predict(4.5), 18.5, 0.2);
}

TEST(PoseFilters, PutTheReferenceWhereTheSmoothedPoseIs) {
  qtr_RigidFilter spatial;
  qtr_RigidPlanarFilter planar;
  const std::pair<qtr_PoseFilter*, kts_Float3DVec> cases[] = {{&spatial, {10, -20, 30}},
                                                              {&planar, {0, 0, 30}}};
  for (const auto& [filter, angles] : cases) {
    filter->refGraph.setClone(masterFace());
    filter->xFilter.setClone(kalman({1, 0, 0}, 1));
    kgp_SpatialGraph out;
    EXPECT_EQ(filter->predict(0, out), 0);

    EXPECT_EQ(filter->filter(1, 0, head(angles, 100), out), 1);
    EXPECT_GT(kgp_similarity(out, head(angles, 100)), 0.99);
    // Half the confidence gives half the weight: (100 + 0.5 * 130) / 1.5 = 110. The later
    // prediction stays there, since this x filter knows no rate, and returns the last confidence.
    filter->filter(0.5f, 1, head(angles, 130), out);
    EXPECT_GT(kgp_similarity(out, head(angles, 110)), 0.99);
    EXPECT_EQ(filter->predict(2, out), 0.5f);
    EXPECT_GT(kgp_similarity(out, head(angles, 110)), 0.99);

    // Averaging on would put the face at (100 + 65 + 200) / 2.5 = 146. It must land at 200
    // instead, so the earlier positions no longer count.
    filter->setSmoothness(0.5f);
    filter->filter(1, 2, head(angles, 200), out);
    EXPECT_GT(kgp_similarity(out, head(angles, 200)), 0.99);
  }
}

TEST(PoseFilters, TheHeadKeepsItsPose) {
  const kgp_SpatialGraph eyes = makeGraph({{0, -1, 0}, {1, 1, 0}});
  const kts_Float3DVec angles(9, 25, 30);
  kgp_SpatialGraph in = eyes;
  in.transform({{100, 50, 0}, kts_Float3DMat().initRotationZ(qde_radians(30)) *= 10}, in,
               kgp_ALL_NODES);
  // Two eyes cannot show a rotation about the line through them, so the full pose travels in this
  // matrix. It is set after the transform, which turns the nodes by the roll alone.
  in.principalMat = qde_rotationFromAngles(angles, qde_PAN_FIRST);
  qtr_RigidFilter spatial;
  qtr_RigidPlanarFilter planar;
  for (qtr_PoseFilter* filter : std::array<qtr_PoseFilter*, 2>{&spatial, &planar}) {
    filter->refGraph.setClone(eyes);
    kgp_SpatialGraph out;
    filter->filter(1, 0, in, out);
    EXPECT_GT(kgp_similarity(out, in), 0.99);
    const kts_Float3DVec kept = qde_anglesFromRotation(out.principalMat, qde_PAN_FIRST);
    EXPECT_LT((kept - angles).norm(), 0.01);
  }
}

TEST(PoseFilters, AFaceThatWaversUpsideDownStaysThere) {
  qtr_RigidFilter spatial;
  qtr_RigidPlanarFilter planar;
  for (qtr_PoseFilter* filter : std::array<qtr_PoseFilter*, 2>{&spatial, &planar}) {
    filter->refGraph.setClone(masterFace());
    filter->rollFilter.setClone(kalman({1, 0, 0}, 1));
    double time = 0;
    // These angles lie on both sides of the half turn. Averaged as 178 and -178 they would give 0,
    // an upright face, so the filter has to carry on across the jump.
    for (const float roll : {178, 182, 179, 181, 183, 177}) {
      kgp_SpatialGraph out;
      filter->filter(1, time++, head({0, 0, roll}, 100), out);
      EXPECT_GT(kgp_similarity(out, head({0, 0, 180}, 100)), 0.95) << roll;
    }
  }
}

TEST(PoseFilters, LandmarksWithoutAPosePassAndLeaveNoTrace) {
  qtr_RigidFilter spatial;
  qtr_RigidPlanarFilter planar;
  const std::pair<qtr_PoseFilter*, kgp_SpatialGraph> cases[] = {
      {&spatial, masterFace({10, 0, 0, 0, 10, 0, 0, 0, 0})}, {&planar, masterFace({}, {5, 5, 0})}};
  for (const auto& [filter, degenerate] : cases) {
    filter->refGraph.setClone(masterFace());
    filter->scaleFilter.setClone(kalman({1, 0, 0}, 1));
    kgp_SpatialGraph out;
    // The graph comes back unchanged. Had its size entered the scale filter, which averages, the
    // proper face in the next call would come out with a wrong size.
    filter->filter(1, 0, degenerate, out);
    EXPECT_TRUE(out.equals(degenerate));
    filter->filter(1, 1, head({}, 100), out);
    EXPECT_GT(kgp_similarity(out, head({}, 100)), 0.99);
  }
}

}  // namespace
