/*
 * Checks a finder that looks for faces in several poses, on pictures with planted patterns whose
 * place, size and turn are known. modelText writes a finder with one pose and its mirror image as
 * text, readModelText makes a module of it, and the pictures then pass through that module as
 * records. Commands such as "set roll" change what later searches do, so their order within a test
 * matters. The merging of poses is called directly on finds made by hand and needs no picture.
 */
#include "facerec/finder/multi_pose_face_detector.h"

#include <gtest/gtest.h>

#include "patchfeature/planted.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"

namespace {

// One family of faces that look 30 degrees to the side, and its mirror image.
std::string modelText(const std::string& distanceScales = "size = 0 ( )") {
  // The same graph serves as the one for the pose and as the reference graph of the finder.
  const std::string graph = written(makeGraph({{0, 4, 8}, {1, 16, 8}, {45, 10, 18}}));
  return "qfr_MultiPoseFaceDetector qfr_MultiPoseFaceDetector version = 1.00\n"
         "detector ref = qpf_PyramidSatDetector 1.06 patch width = -1 patch height = -1\n"
         "min def scale = 1 max def scale = -1 scale step = 1.07177 overlap thr = 0.25\n"
         "border width = 6 border height = 8 ref graph = NULL ref id 1 = 0 ref id 2 = 1\n"
         "hit limit = 1 feature = qpf_PoseFeature 1.02 pyramid feature list = kbs_ObjectList\n"
         "qpf_PyramidSatFeature 1.01 pre scan stride = 3 pre scan activity = -0.3\n"
         "pre feature ref = " +
         patternFeature() + " main feature ref = " + collectionText({patternFeature()}) +
         " main pose list = kts_Float3DVecArr size = 1 ( ( 10, 30, 0 ) )\n"
         "main graph list = kbs_ObjectList " +
         graph +
         " end_of_list end_of_list roll estimator ref = NULL ref id 1 = 0 ref id 2 = 1\n"
         "ref graph = " +
         graph +
         " hit limit = 3 mirror X flag = true ref distance scale factor = 1\n"
         "compact features = false min contrast = 5\n"
         "ref distance scale = kbs_FloatArr " +
         distanceScales +
         " overlap threshold = 0.25 frontal adjust factor = 2\n"
         "slant start angle deg = 0 slant step angle deg = 90 slant steps = 0\n";
}

// The planted face is mirrored and a quarter turn round. It has to stay unseen until "set roll"
// allows 90 degrees, which shows that the turn is not searched by default.
TEST(MultiPoseFaceDetector, GivesEachFaceThePoseAndTheGraphThatFoundIt) {
  qmx_GeneralModule original;
  readModelText(original, modelText());
  qmx_GeneralModule finder = original;
  kim_ByteImage picture = flatPicture(200, 100);
  plant(picture, 100, 20, 48, 1, true);
  EXPECT_TRUE(findFaces(finder, recordWith(picture)).empty());

  const float largestRoll = 90;
  finder.execute("set roll", &largestRoll);
  const qmx_DCR result = (recordWith(picture) >> finder).out();
  ASSERT_TRUE(result.approved());
  float tilt, pan, roll, left, top, right, bottom;
  result.getPoseAngles(&tilt, &pan, &roll);
  // The model has the pose (10, 30, 0). The mirror image changes the sign of the pan, and the
  // quarter turn gives the roll of 90.
  EXPECT_EQ(std::tuple(tilt, pan, roll), std::tuple(10, -30, 90));
  result.getBoundingBox(left, top, right, bottom);
  EXPECT_TRUE(liesAt({left, top}, 100, 20, 5));
  // The mirrored graph has this eye at (20, 8), and it turns about (14, 14).
  const float scale = (right - left) / 28;
  // Seen from (14, 14), the eye lies at (6, -6). The quarter turn takes that to (6, 6), hence (20,
  // 20) before scaling.
  EXPECT_TRUE(nodeLiesAt(result, 1, left + 20 * scale, top + 20 * scale));
  // One face was planted, so a second call has no approved face left to give.
  EXPECT_FALSE(finder.out().approved());
  expectToKeepWaitingFaces(finder.module(), result.dcr());
}

// The family and its mirror image are two poses, so two factors are needed. With ( 1, 2 ) the
// smallest size for the mirrored pose rises from 12 to 24 and its face is lost; ( 2, 2 ) loses
// both. A single factor does not match the two poses and leaves both faces.
TEST(MultiPoseFaceDetector, ScalesTheSmallestSizeOnlyWithAFactorForEachPose) {
  kim_ByteImage picture = flatPicture(200, 100);
  plant(picture, 20, 30, 30);
  plant(picture, 100, 30, 30, 0, true);
  for (const auto& [scales, count] :
       {std::pair("size = 2 ( 1, 2 )", 1u), {"size = 1 ( 2 )", 2u}, {"size = 2 ( 2, 2 )", 0u}}) {
    qmx_GeneralModule finder;
    readModelText(finder, modelText(scales));
    const float range[] = {12, 40};
    finder.execute("set range", range);
    EXPECT_EQ(findFaces(finder, recordWith(picture)).size(), count) << scales;
    EXPECT_TRUE(findFaces(finder, recordWith(flatPicture(5, 5))).empty());
  }
}

TEST(MultiPoseFaceDetector, SearchesOnlyItsRegion) {
  kim_ByteImage picture = flatPicture(200, 100);
  plant(picture, 20, 30, 30);
  plant(picture, 130, 30, 30);
  qmx_GeneralModule finder;
  readModelText(finder, modelText());
  ASSERT_TRUE(finder.canExecute("set region"));
  // Left, top, right and bottom: the face planted at 130 lies inside, the one at 20 outside.
  const int32_t rightHalf[] = {100, 0, 200, 100};
  finder.execute("set region", rightHalf);
  const std::vector<FoundFace> faces = findFaces(finder, recordWith(picture));
  ASSERT_EQ(faces.size(), 1u);
  EXPECT_NEAR(faces[0].leftEye.x, 140, 10);
}

TEST(MultiPoseFaceDetector, FavoursFrontalFacesWhenItMerges) {
  struct Face {
    float x, pan, activity;
    bool operator==(const Face&) const = default;
  };
  // Finds at 0 and 5 overlap, one at 99 stands apart. A pan of 0 doubles the activity, so 0.3
  // becomes 0.6 and moves ahead of 0.5, while a pan of 9 leaves 0.5 as it is. With take-over, the
  // frontal 0.2 replaces the 0.9 it overlaps and stays in front with 0.4, although 0.5 follows. A
  // negative activity replaces nothing.
  const struct {
    const char* name;
    bool takeOver;
    std::vector<Face> found, kept;
  } cases[] = {
      {"frontal counts twice",
       false,
       {{0, 45, 0.5f}, {99, 0, 0.3f}},
       {{99, 0, 0.6f}, {0, 45, 0.5f}}},
      {"the weaker is dropped", false, {{0, 45, 0.9f}, {5, 0, 0.2f}}, {{0, 45, 0.9f}}},
      {"frontal takes the place",
       true,
       {{0, 45, 0.9f}, {99, 9, 0.5f}, {5, 0, 0.2f}},
       {{5, 0, 0.4f}, {99, 9, 0.5f}}},
      {"but no guess does", true, {{0, 45, 0.9f}, {5, 0, -0.2f}}, {{0, 45, 0.9f}}},
  };
  for (const auto& [name, takeOver, found, kept] : cases) {
    qde_DetInfoArr detections;
    for (const Face& face : found)
      detections.append({{face.x, 0, 1}, face.activity, 0, face.pan, 0, 0, 1});
    qfr_MultiPoseFaceDetector finder;
    finder.frontalTakeOver = takeOver;
    finder.mergePoses(detections);
    std::vector<Face> result;
    for (const qde_DetInfo& face : detections) result.push_back({face.uls.x, face.pan, face.act});
    // The order is compared as well, since it is part of what merging decides.
    EXPECT_EQ(result, kept) << name;
  }
}

TEST(MultiPoseFaceDetector, CannotBeReadWithoutADetector) {
  qfr_MultiPoseFaceDetector finder;
  // A finder fresh from its constructor has no detector. Writing it works; the fatal error has to
  // come from the reading.
  EXPECT_FATAL(readFrom(written(finder), finder));
}

}  // namespace
