#include <gtest/gtest.h>

#include "rectfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"

namespace {

using namespace rect_models;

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
  const qmx_DCR record = pictureWith({{20, 30}, {100, 20, 2.6f}});
  std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 2u);
  sortBySize(faces);
  EXPECT_TRUE(liesAt(faces[0].centre, 32, 42, 2));
  EXPECT_TRUE(liesAt(faces[0].rightEye, 37, 37, 2));
  EXPECT_NEAR(faces[0].confidence, (0.05 + 1) / 2, 1e-6);
  EXPECT_TRUE(liesAt(faces[1].centre, 131.2f, 51.2f, 5));
  EXPECT_NEAR(faces[1].side, 62, 8);
  expectToKeepFacesForTheirPicture(finder.module(), record.dcr());

  const float large[] = {20, 40}, reversed[] = {50, 40};
  finder.execute("set range", large);
  EXPECT_EQ(findFaces(finder, record).size(), 1u);
  EXPECT_FATAL(finder.execute("set range", reversed));
  EXPECT_FATAL(finder.execute("set roll", large));
}

TEST(RectObjectFinder, FindsAMirroredPatternAndTurnsItsLandmarks) {
  const qmx_DCR record = pictureWith({{.x = 60, .y = 30, .mirrored = true}});
  qmx_GeneralModule finder = finderOf({});
  EXPECT_TRUE(findFaces(finder, record).empty());

  finder = finderOf({.mirrorModes = {0, 1},
                     .slant = slantDetector({dbfSet({}), patternCascade()}, {0, 0.5f}),
                     .border = 0.2f});
  const std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 1u);
  EXPECT_TRUE(liesAt(faces[0].centre, 72, 42, 2));
  EXPECT_NEAR(faces[0].eyeLineDegrees(), -0.5 * 180 / M_PI, 0.01);
}

TEST(RectObjectFinder, ABorderShowsWhatTheEdgeCuts) {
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
  for (const auto& [width, height] : {std::pair(0, 0), {1, 1}, {24, 24}, {25, 25}, {70000, 26}})
    EXPECT_TRUE(findFaces(finder, recordWith(flatPicture(width, height))).empty()) << width;
}

TEST(RectObjectFinder, AFeatureWithoutReferencePointsApprovesNothing) {
  const std::string patch = "ref cluster = kge_Cluster2D 1.00 size = 0 ref id arr = " + ints({}) +
                            patchSize(24, 24) + "preferred scan param = " + scanParam();
  qmx_GeneralModule finder = finderOf({.feature = patternCascade(patch)});
  EXPECT_FALSE((pictureWith({{20, 30}}) >> finder).out().approved());
}

TEST(RectObjectFinder, UnusableModelsAreFatal) {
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
