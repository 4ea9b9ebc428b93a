// The trackers as an application uses them, with the real detector on a drifting photograph.
#include <map>

#include "detector/rotation.h"
#include "facerec/tracker/gabor_flow.h"
#include "facerec/tracker/tracker_models.h"
#include "support/face_record.h"

namespace {

using Eyes = std::map<int, kts_Float2DVec>;  // the left ones, by track id

// The section starts at (-x, -y), so the content moves right by x and down by y: what was at (0,
// 0) appears at (x, y). The size stays the same.
kim_ByteImage shifted(const kim_ByteImage& image, int32_t x, int32_t y) {
  kim_ByteImage frame;
  frame.assignSection(image, {-x, -y, image.width() - x, image.height() - y});
  return frame;
}

// One record goes in, and the faces are then fetched one by one until a record comes back that is
// not approved. The loop has to run to that point, or faces of this frame would be left over for
// the next call.
Eyes eyesIn(qmx_GeneralModule& tracker, const kim_ByteImage& frame, double time) {
  qmx_DCR record;
  record.putGrayByteImage(frame.data(), unsigned(frame.width()), unsigned(frame.height()));
  record.setAcquisitionTime(time);
  record >> tracker;
  Eyes eyes;
  for (qmx_DCR face = tracker.out(); face.approved(); face = tracker.out())
    eyes[face.trackID()] = {face.nodeXPosition(0), face.nodeYPosition(0)};
  return eyes;
}

class Video : public testing::TestWithParam<bool> {
 protected:
  Video() {
    readModelText(tracker, trackerModelText(readFile(modelPath("find_faces.txt")), GetParam()));
  }
  size_t faceCount() const { return GetParam() ? 3 : 1; }

  // The module keeps its tracks between frames; each test gets a new one.
  qmx_GeneralModule tracker;
  const kim_ByteImage group = greyPhotograph("group.pgm");
};

TEST_P(Video, FacesKeepTheirIdsWhileTheyDriftAndEndWhenTheyAreGone) {
  const Eyes first = eyesIn(tracker, group, 0);
  ASSERT_EQ(first.size(), faceCount());
  // The frames reach 1.2 seconds, which takes in several revisions and the detection at one
  // second.
  for (int32_t frame = 1; frame <= 24; ++frame) {
    const Eyes eyes = eyesIn(tracker, shifted(group, 2 * frame, frame), frame * 0.05);
    ASSERT_EQ(eyes.size(), faceCount()) << frame;
    for (const auto& [id, eye] : first) {
      ASSERT_TRUE(eyes.contains(id)) << frame;
      const kts_Float2DVec drift(float(2 * frame), float(frame));
      // Until frame 4, at 0.2 seconds, only the flow moves the eyes. From 0.25 seconds on the
      // revisor places them anew, which is less exact, hence the wider limit.
      EXPECT_LT((eyes.at(id) - (eye + drift)).norm(), frame < 5 ? 1.5 : 5) << frame;
    }
  }

  EXPECT_TRUE(eyesIn(tracker, greyPhotograph("bricks.pgm"), 1.25).empty());
  const Eyes returned = eyesIn(tracker, group, 1.3);
  ASSERT_EQ(returned.size(), faceCount());
  // The several faces had ids 0 to 2, so new tracks go on from 3. The single tracker uses 0 again.
  EXPECT_EQ(returned.begin()->first, GetParam() ? 3 : 0);
}

TEST_P(Video, FacesMayLeaveThePictureAndFramesMayShrink) {
  double time = 0;
  // The faces drift out on the left in 26 frames. These span about half a second, so no detection
  // falls due by its interval.
  for (int32_t x = 0; x > -130; x -= 5)
    for (const auto& [id, eye] : eyesIn(tracker, shifted(group, x, 0), time += 0.02))
      EXPECT_TRUE(std::isfinite(eye.x) && std::isfinite(eye.y));
  // The first small frame meets tracks from large ones, the second a tracker that has just lost
  // them.
  EXPECT_TRUE(eyesIn(tracker, kim_ByteImage(8, 8), time += 0.02).empty());
  EXPECT_TRUE(eyesIn(tracker, kim_ByteImage(8, 8), time += 0.02).empty());
}

INSTANTIATE_TEST_SUITE_P(OneAndSeveralFaces, Video, testing::Bool());

// The old form has no track type and gives the reference distance as a bare number. Both texts
// must read into the same flow, so the defaults for what is absent have to match the current text.
TEST(GaborFlow, ReadsItsOldForm) {
  std::string text = gaborFlowText.substr(0, gaborFlowText.find("track type"));
  text.replace(text.find("1.01"), 4, "1.00");
  const size_t distance = text.find("qde_RefDistance");
  // This leaves "ref distance = 16".
  text.erase(distance, text.find("16", distance) - distance);
  qtr_GaborFlow old, current;
  readFrom(text, old);
  readFrom(gaborFlowText, current);
  EXPECT_EQ(written(old), written(current));
}

TEST(GaborFlow, StandsStillWithoutPoints) {
  const kim_ByteImage image = greyPhotograph("astronaut.pgm");
  qtr_GaborFlow flow;
  readFrom(gaborFlowText, flow);
  flow.initCluster.setSize(0);
  flow.init(image, landmarksOf(knownFaces[0]));
  kgp_SpatialGraph graph;
  // Without points there is no similarity, and the offset alone remains. The graph is the one
  // given to init(), although the picture has moved by 3.
  EXPECT_EQ(flow.track(shifted(image, 3, 0), graph), flow.confOffset);
  EXPECT_NEAR(graph.node(0).position.x, knownFaces[0].leftEye.x, 1e-3);
}

// A clockwise turn: the pixel (x, y) goes to (height - 1 - y, x), so the top left corner becomes
// the top right one.
kim_ByteImage quarterTurned(const kim_ByteImage& image) {
  kim_ByteImage turned(image.height(), image.width());
  for (int32_t y = 0; y < image.height(); ++y)
    for (int32_t x = 0; x < image.width(); ++x) turned(image.height() - 1 - y, x) = image(x, y);
  return turned;
}

// The astronaut's face in front of a wall.
kim_ByteImage faceMovedBy(int32_t shift) {
  // Only the patch of 80 by 120 pixels moves and the wall stays, so a flow that held on to the
  // background would fall behind.
  kim_ByteImage frame = greyPhotograph("bricks.pgm");
  const kim_ByteImage astronaut = greyPhotograph("astronaut.pgm");
  for (int32_t y = 60; y < 180; ++y)
    for (int32_t x = 185; x < 265; ++x) frame(x + shift, y) = astronaut(x, y);
  return frame;
}

// The two landmarks lie one behind the other. Only the tilt and the pan move them apart in the
// picture, so with the wrong sign of either the window would be turned by about a right angle.
TEST(GaborFlow, FollowsTheFaceAndNotTheWallAlsoWhenTheCameraIsTurned) {
  const kgp_SpatialGraph noseAndNeck = makeGraph({{0, 0, 0, 1}, {1, 0, 0, -1}});
  kgp_SpatialGraph face = noseAndNeck;
  kts_Float3DMat pose = qde_rotationFromAngles({40, -45, 0}, qde_PAN_FIRST);
  face.transform({{225, 105, 0}, pose *= 19}, face, kgp_ALL_NODES);
  for (const bool turned : {false, true}) {
    qtr_GaborFlow flow;
    readFrom(gaborFlowText, flow);
    flow.refGraph.setClone(noseAndNeck);
    kgp_SpatialGraph graph = face;
    const auto frame = [&](int32_t shift) {
      return turned ? quarterTurned(faceMovedBy(shift)) : faceMovedBy(shift);
    };
    const float lastRow = float(faceMovedBy(0).height() - 1);
    // This is the same turn as in quarterTurned(): rotating by 90 degrees takes (x, y) to (-y, x),
    // and the shift adds the last row to the first coordinate.
    if (turned)
      graph.transform({{lastRow, 0, 0}, qde_rotationFromAngles({0, 0, 90}, qde_PAN_FIRST)}, graph,
                      kgp_ALL_NODES);
    flow.init(frame(0), graph);
    // Each call starts from the graph that the last one left. Twenty steps of 2 pixels add up to
    // the 40 expected below.
    for (int32_t shift = 2; shift <= 40; shift += 2) flow.track(frame(shift), graph);
    kts_Float2DVec expected(face.node(0).position.x + 40, face.node(0).position.y);
    if (turned) expected = {lastRow - expected.y, expected.x};
    EXPECT_LT((kts_Float2DVec(graph.node(0).position) - expected).norm(), 0.4) << turned;
  }
}

TEST(GaborFlow, FollowsAFaceThatTurnsAndGrows) {
  const kim_ByteImage image = greyPhotograph("astronaut.pgm");
  const kgp_SpatialGraph start = landmarksOf(knownFaces[0]);
  qtr_GaborFlow flow;
  readFrom(gaborFlowText, flow);
  kgp_SpatialGraph graph;
  // Before init() there is nothing to follow, and the confidence is 0.
  EXPECT_EQ(flow.track(image, graph), 0);
  flow.init(image, start);

  kts_Float2DAlt motion;
  for (int32_t frame = 1; frame <= 10; ++frame) {
    const float angle = 0.03f * float(frame), scale = 1 + 0.02f * float(frame);
    motion.mat = kts_Float2DMat().initRotation(angle) * kts_Float2DMat::diagonal(scale);
    // The shift is chosen so that (224, 120) lands on (224 + 3 * frame, 120) whatever the turn and
    // the scale. In the last frame the face is turned by 0.3 radians, 1.2 times as large and 30
    // pixels further right.
    motion.vec = kts_Float2DVec(224 + 3 * float(frame), 120) - motion.mat.map({224, 120});
    EXPECT_GT(flow.track(kim_ByteImage().sampleAffine(image, motion, 512, 512), graph), 0.3);
  }
  for (int32_t i = 0; i < start.nodeCount(); ++i) {
    const kts_Float2DVec expected = motion.map(kts_Float2DVec(start.node(i).position));
    EXPECT_LT((kts_Float2DVec(graph.node(i).position) - expected).norm(), 2) << i;
  }
  // A turn in the picture plane leaves this element alone, so it shows the pure scale, 1 + 0.02 *
  // 10. The first diagonal element would also contain the cosine of the angle.
  EXPECT_NEAR(graph.principalMat.m22, 1.2, 0.05);
  EXPECT_LT(flow.track(greyPhotograph("bricks.pgm"), graph), 0.1);
}

}  // namespace
