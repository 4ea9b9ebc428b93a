/*
 * Runs the whole object finder on small pictures into which the test pattern is painted. A
 * FinderModel is turned into model text and read into a module; findFaces() then returns the
 * faces, whose centres, eyes and sizes are compared with the places where the pattern was planted.
 * The expected places follow from the window's corner, the scale and the patch coordinates.
 * Further tests cover mirror modes, slant, borders, unusable models and the texts of earlier
 * versions.
 */
#include <gtest/gtest.h>

#include <bit>

#include "graph/master_graph.h"
#include "rectfeature/feature/cascade_feature.h"
#include "rectfeature/rect_models.h"
#include "rectfeature/scan/reference_graph.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/stream_forms.h"

namespace {

using namespace rect_models;

// The defaults make a plain finder: no mirror modes, no slant detector and no border. Each test
// names just the fields in which it differs.
struct FinderModel {
  std::string feature = patternCascade();
  std::vector<float> mirrorModes = {};
  std::string slant = "NULL";
  float border = 0;
};

qmx_GeneralModule finderOf(const FinderModel& model) {
  qmx_GeneralModule finder;
  readModelText(finder, header("kpi_RFObjectFinder", "1.03") + "feature ref = " + model.feature +
                            "scan param = " + scanParam() + "mirror arr = " +
                            ints(model.mirrorModes) + "slant detector ref = " + model.slant +
                            " dense search if no detection = true image border fraction = " +
                            std::to_string(model.border));
  return finder;
}

qmx_DCR pictureWith(std::initializer_list<Planted> patterns) {
  kim_ByteImage picture = flatPicture(200, 100);
  for (const Planted& at : patterns) plant(picture, at);
  return recordWith(picture);
}

TEST(RectObjectFinder, FindsThePatternAtTwoScalesAndWithinTheRange) {
  qmx_GeneralModule finder = finderOf({});
  // The first window's centre is at (20 + 12, 30 + 12) and its right eye at (20 + 17, 30 + 7). The
  // second is 2.6 * 24 = 62.4 pixels wide, with its centre 31.2 from its corner. Their eye
  // distances are 10 and 26.
  const qmx_DCR record = pictureWith({{20, 30}, {100, 20, 2.6f}});
  std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 2u);
  sortBySize(faces);
  EXPECT_TRUE(liesAt(faces[0].centre, 32, 42, 2));
  EXPECT_TRUE(liesAt(faces[0].rightEye, 37, 37, 2));
  EXPECT_NEAR(faces[0].confidence, (0.05 + 1) / 2, 1e-6);
  EXPECT_TRUE(liesAt(faces[1].centre, 131.2f, 51.2f, 5));
  EXPECT_NEAR(faces[1].side, 62, 8);
  expectToKeepWaitingFaces(finder.module(), record.dcr());

  // Only the eye distance of 26 lies between 20 and 40. A range whose lower limit is above the
  // upper one is refused, and so is a command that the finder doesn't take.
  const float large[] = {20, 40}, reversed[] = {50, 40};
  finder.execute("set range", large);
  EXPECT_EQ(findFaces(finder, record).size(), 1u);
  EXPECT_FATAL(finder.execute("set range", reversed));
  EXPECT_FATAL(finder.execute("set roll", large));
}

// The scales grow by 1.1 from an eye distance of 10: 11, 12.1, 13.31 and so on. The range from
// 12.5 to 13 contains none of them, yet the face has to be found with a neighbouring scale.
TEST(RectObjectFinder, FindsASizeThatLiesBetweenTwoScales) {
  qmx_GeneralModule finder = finderOf({});
  for (const float eyeDistance : {12.5f, 16.0f, 20.0f, 25.0f, 30.0f}) {
    const float range[] = {eyeDistance, eyeDistance + 0.5f};
    finder.execute("set range", range);
    EXPECT_EQ(findFaces(finder, pictureWith({{40, 10, eyeDistance / 10}})).size(), 1u)
        << eyeDistance;
  }
}

TEST(RectObjectFinder, FindsAMirroredPatternAndTurnsItsLandmarks) {
  const qmx_DCR record = pictureWith({{.x = 60, .y = 30, .mirrored = true}});
  qmx_GeneralModule finder = finderOf({});
  EXPECT_TRUE(findFaces(finder, record).empty());

  // The slant detector chooses between a feature without pairs at angle 0 and the pattern at 0.5.
  // The pattern wins, and its angle changes sign in the mirror, so the eye line is expected at
  // about -28.6 degrees. The border must not shift the centre, which stays at (60 + 12, 30 + 12).
  finder = finderOf({.mirrorModes = {0, 1},
                     .slant = slantDetector({dbfSet({}), patternCascade()}, {0, 0.5f}),
                     .border = 0.2f});
  const std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 1u);
  EXPECT_TRUE(liesAt(faces[0].centre, 72, 42, 2));
  EXPECT_NEAR(faces[0].eyeLineDegrees(), -0.5 * 180 / M_PI, 0.01);
}

// The pattern in a picture where only one window has room, and the places of its eyes.
struct Scene {
  // A window of 24 x 28 needs one more column and row, so here it fits at (0, 0) alone.
  kim_ByteImage picture = flatPicture(25, 29);
  kts_Float2DVec leftEye, rightEye;

  explicit Scene(float degrees) {
    plant(picture, {.x = 0, .y = 0, .degrees = degrees});
    kts_Float2DAlt turn;
    // Turns the eyes about the same point and in the same direction as plant() turns the blocks.
    turn.initRotation(float(degrees * M_PI / 180), {12, 12});
    leftEye = turn.map({4, 7});
    rightEye = turn.map({18, 7});
  }

  // Bit 1 reflects x, bit 2 reflects y and bit 4 then swaps the two; the order matters. In mode 5
  // the point (4, 7) goes to (20, 7) and then to (7, 20).
  void mirror(int32_t mode) {
    const auto mirrored = [&](kts_Float2DVec point) {
      if (mode & 1) point.x = 24 - point.x;
      if (mode & 2) point.y = 28 - point.y;
      if (mode & 4) std::swap(point.x, point.y);
      return point;
    };
    // The pixels are read from a copy, since writing into the same picture would overwrite some
    // that are still needed.
    const kim_ByteImage before = picture;
    // A swapped picture is 29 wide and 25 high; the rows below that stay flat.
    if (mode & 4) picture = flatPicture(29, 29);
    for (int32_t y = 0; y < before.height(); ++y)
      for (int32_t x = 0; x < before.width(); ++x) {
        const kts_Float2DVec to = mirrored({float(x), float(y)});
        picture(int32_t(to.x), int32_t(to.y)) = before(x, y);
      }
    leftEye = mirrored(leftEye);
    rightEye = mirrored(rightEye);
  }
};

// The landmarks are those of a profile: the eyes don't lie in the middle of the patch, which is
// higher than wide.
TEST(RectObjectFinder, LandmarksLieOnTheFaceInEveryMirrorMode) {
  std::vector<std::string> stages;
  for (const Block& block : pattern) {
    Pairs edges = edgesOf(block);
    // The blocks end at 20, so the higher patch only adds flat rows at the bottom.
    edges.height = 28;
    stages.push_back(dbfSet(edges));
  }
  // The eyes are 18 - 4 = 14 apart, and scanParam(14) makes that the smallest distance, which is
  // scale 1.
  const std::string patch =
      "ref cluster = kge_Cluster2D 1.00 size = 2 ( 4, 7 ) ( 18, 7 )\n"
      "ref id arr = " +
      ints({0, 1}) + patchSize(24, 28) + "preferred scan param = " + scanParam(14);
  FinderModel model = {.feature = cascade(stages, {0.9f, 0.9f, 0.9f}, patch)};
  for (const float slant : {0.0f, -15.0f, 15.0f}) {
    // The only feature has no pairs, so the detector has no other angle to choose.
    if (slant != 0) model.slant = slantDetector({dbfSet({})}, {float(slant * M_PI / 180)});
    for (int32_t mirrorMode = 0; mirrorMode < 8; ++mirrorMode) {
      SCOPED_TRACE(std::to_string(mirrorMode) + " " + std::to_string(slant));
      Scene scene(slant);
      scene.mirror(mirrorMode);
      // In a mirror the left eye becomes the right one.
      if (std::popcount(uint32_t(mirrorMode)) % 2 == 1) std::swap(scene.leftEye, scene.rightEye);

      model.mirrorModes = {float(mirrorMode)};
      qmx_GeneralModule finder = finderOf(model);
      const std::vector<FoundFace> faces = findFaces(finder, recordWith(scene.picture));
      ASSERT_EQ(faces.size(), 1u);
      // The middle of a patch of 24 x 28, with its coordinates swapped in the modes from 4 on.
      EXPECT_TRUE(liesAt(faces[0].centre, mirrorMode & 4 ? 14 : 12, mirrorMode & 4 ? 12 : 14));
      EXPECT_TRUE(liesAt(faces[0].leftEye, scene.leftEye.x, scene.leftEye.y, 0.6f));
      EXPECT_TRUE(liesAt(faces[0].rightEye, scene.rightEye.x, scene.rightEye.y, 0.6f));
    }
  }
}

TEST(RectObjectFinder, AMirroredFaceHasEachLandmarkOnItsOwnSide) {
  kgp_SpatialGraph face;
  readFrom(kgp_masterGraphText, face);
  krf_CascadeFeature feature;
  readFrom(cascade({}, {},
                   "ref cluster = " + written(face.cluster2D(kgp_ALL_NODES)) +
                       " ref id arr = " + written(face.idArr(kgp_ALL_NODES)) + patchSize(0, 0) +
                       "preferred scan param = " + scanParam()),
           feature);
  // The master graph is nearly symmetric, so a mirrored face looks almost like the original once
  // left and right landmarks have changed places. A landmark that kept its mirrored position would
  // turn up on the other side of the face, far beyond the tolerance of 0.15.
  const kgp_SpatialGraph mirrored = krf_mirroredReferenceGraph(feature);
  for (int32_t i = 0; i < face.nodeCount(); ++i) {
    const kts_Float3DVec& position = face.node(i).position;
    EXPECT_EQ(mirrored.node(i).id, face.node(i).id);
    EXPECT_TRUE(liesAt(kts_Float2DVec(mirrored.node(i).position), position.x, position.y, 0.15f))
        << face.node(i).id;
  }
}

TEST(RectObjectFinder, ABorderShowsWhatTheEdgeCuts) {
  // The window would have to start left of the picture, where none can lie without a border. With
  // one, the centre is still given in the picture's own coordinates: -2.5 + 12 = 9.5.
  const qmx_DCR record = pictureWith({{-2.5f, 30, 1}});
  qmx_GeneralModule finder = finderOf({});
  EXPECT_TRUE(findFaces(finder, record).empty());
  finder = finderOf({.border = 0.1f});
  const std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 1u);
  EXPECT_TRUE(liesAt(faces[0].centre, 9.5f, 42, 2));
}

TEST(RectObjectFinder, ApprovesNothingInFlatPicturesOfAnySize) {
  qmx_GeneralModule finder =
      finderOf({.mirrorModes = {0, 7}, .slant = slantDetector({patternCascade()}, {1})});
  // A patch of 24 has no room in 24 x 24 pixels and exactly one place in 25 x 25. The width of
  // 70000 goes beyond 16 bits.
  for (const auto& [width, height] : {std::pair(0, 0), {1, 1}, {24, 24}, {25, 25}, {70000, 26}})
    EXPECT_TRUE(findFaces(finder, recordWith(flatPicture(width, height))).empty()) << width;
}

// Without reference points there is no distance to compare with the scan range, so even a picture
// with the pattern must stay without approval.
TEST(RectObjectFinder, AFeatureWithoutReferencePointsApprovesNothing) {
  const std::string patch = "ref cluster = kge_Cluster2D 1.00 size = 0 ref id arr = " + ints({}) +
                            patchSize(24, 24) + "preferred scan param = " + scanParam();
  qmx_GeneralModule finder = finderOf({.feature = patternCascade(patch)});
  EXPECT_FALSE((pictureWith({{20, 30}}) >> finder).out().approved());
}

TEST(RectObjectFinder, UnusableModelsAreFatal) {
  // In turn: no feature, a feature that isn't a cascade, scales that never grow, and a cascade in
  // place of the slant detector. The models can be read; it is the search that fails.
  for (const FinderModel& model : {
           FinderModel{.feature = "NULL "},
           FinderModel{.feature = dbfSet({})},
           FinderModel{.feature = patternCascade(eyesAndPatch(scanParam(10, 40, 1)))},
           FinderModel{.slant = patternCascade()},
       }) {
    qmx_GeneralModule finder = finderOf(model);
    EXPECT_FATAL(findFaces(finder, pictureWith({})));
  }
}

TEST(RectObjectFinder, ReadsEarlierVersions) {
  const std::string start = "feature ref = " + patternCascade() + "scan param = " + scanParam();
  // The first version ends after the scan parameters, the second adds the slant detector, and the
  // third puts the mirror modes before it.
  for (const auto& [version, rest] :
       {std::pair<const char*, std::string>("1.00", ""),
        {"1.01", "slant detector ref = NULL"},
        {"1.02", "mirror arr = " + ints({0}) + "slant detector ref = NULL"}}) {
    qmx_GeneralModule finder;
    readModelText(finder, header("kpi_RFObjectFinder", version) + start + rest + "\n");
    EXPECT_EQ(findFaces(finder, pictureWith({{20, 30}})).size(), 1u) << version;
  }
}

}  // namespace
