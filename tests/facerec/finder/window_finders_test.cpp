// The two finders whose scans give bare windows.
#include <gtest/gtest.h>

#include "bitfeature/scan/detector.h"
#include "facerec/finder/qbf_face_finder.h"
#include "rectfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/found_faces.h"
#include "support/make_graph.h"

namespace {

using namespace rect_models;

qmx_GeneralModule rectFinder(const std::string& feature, float border = 0, float stepAngle = 30) {
  qmx_GeneralModule finder;
  readModelText(finder, "qfr_FaceFinder 1.00 scan feature = " + feature +
                            "min eye distance = 0 max eye distance = 10000 " +
                            "scan image border fraction = " + std::to_string(border) +
                            " dense scan if no detection = false slant start angle deg = 0 " +
                            "slant step angle deg = " + std::to_string(stepAngle) +
                            " slant steps = 0\n");
  return finder;
}

// In the shape of a panorama.
qmx_DCR pictureWith(std::initializer_list<Planted> patterns) {
  kim_ByteImage picture = flatPicture(550, 110);
  for (const Planted& at : patterns) plant(picture, at);
  return recordWith(picture);
}

TEST(RectFaceFinder, FindsThePatternAtTwoScalesAndInTheBorder) {
  qmx_GeneralModule finder = rectFinder(patternCascade(), 0.1f);
  const qmx_DCR record = pictureWith({{-2.5f, 30}, {100, 20, 2.6f}});
  std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 2u);
  sortBySize(faces);
  EXPECT_TRUE(liesAt(faces[0].leftEye, 4.5f, 37, 2));
  EXPECT_TRUE(liesAt(faces[1].centre, 131.2f, 51.2f, 5));
  expectToKeepWaitingFaces(finder.module(), record.dcr());

  const auto countBetween = [&](float smallest, float largest) {
    const float range[] = {smallest, largest};
    finder.execute("set range", range);
    return findFaces(finder, record).size();
  };
  EXPECT_EQ(countBetween(26, 26.5f), 1u);
  EXPECT_EQ(countBetween(4, 5), 0u);  // The feature finds no faces that are so small.
  EXPECT_EQ(countBetween(20, 40), 1u);
}

TEST(RectFaceFinder, FindsTurnedPatternsAtTheirSteps) {
  qmx_GeneralModule finder = rectFinder(patternCascade(), 0.05f);
  const qmx_DCR record = pictureWith({{20, 30, 2, 30}, {130, 40, 2, -90}});
  EXPECT_TRUE(findFaces(finder, record).empty());

  const float largestRoll = 90;
  finder.execute("set roll", &largestRoll);
  std::vector<FoundFace> faces = findFaces(finder, record);
  ASSERT_EQ(faces.size(), 2u);
  if (faces[0].centre.x > faces[1].centre.x) std::swap(faces[0], faces[1]);
  EXPECT_TRUE(liesAt(faces[0].centre, 44, 54, 5));
  EXPECT_NEAR(faces[0].eyeLineDegrees(), 30, 0.01);
  EXPECT_TRUE(liesAt(faces[1].centre, 154, 64, 5));
  EXPECT_NEAR(faces[1].eyeLineDegrees(), -90, 0.01);

  for (const int32_t side : {0, 1, 24, 60})
    EXPECT_TRUE(findFaces(finder, recordWith(flatPicture(side, side))).empty()) << side;
}

// Most of its rotated views would be 300 times as large, and take minutes.
TEST(RectFaceFinder, ScansALongStripWhereThatIsWorthIt) {
  qmx_GeneralModule finder = rectFinder(patternCascade());
  const float largestRoll = 90;
  finder.execute("set roll", &largestRoll);
  kim_ByteImage strip = flatPicture(20000, 30);
  plant(strip, {9000, 3});
  EXPECT_EQ(findFaces(finder, recordWith(strip)).size(), 1u);
}

TEST(RectFaceFinder, UnusableModels) {
  const auto patch = [](const char* points) {
    return std::string("ref cluster = kge_Cluster2D 1.00 size = ") + points +
           " ref id arr = " + ints({0}) + patchSize(24, 24) +
           "preferred scan param = " + scanParam();
  };
  qmx_GeneralModule finder = rectFinder(patternCascade(patch("1 ( 7, 7 )")));
  EXPECT_FALSE((pictureWith({{20, 30}}) >> finder).out().approved());
  finder = rectFinder(patternCascade(patch("2 ( 7, 7 ) ( 17, 7 )")));
  EXPECT_FATAL(findFaces(finder, pictureWith({})));
  finder = rectFinder(dbfSet({}), 0, 0);
  EXPECT_FATAL(findFaces(finder, pictureWith({})));
  const float noRoll = 0;
  EXPECT_FATAL(finder.execute("set roll", &noRoll));
}

// Finds the brightest pixel in every view, each time with the next activity.
class SpotDetector : public qbf_Detector {
 public:
  std::vector<float> activityOfScan;
  std::pair<float, float> range;

  int32_t patchWidth() const override { return 10; }
  int32_t patchHeight() const override { return 10; }
  const kgp_SpatialGraph& refGraph() const override { return graph_; }
  void setRange(float smallest, float largest) override { range = {smallest, largest}; }

  using qbf_Detector::detect;
  int32_t detect(const kim_ByteImage& image, kts_Float3DVecArr& windows,
                 kbs_FloatArr& activities) override {
    const auto at = std::max_element(image.data(), image.data() + image.size()) - image.data();
    windows.setSize(1);
    windows[0] = {float(at % image.width() - 10), float(at / image.width() - 10), 2};
    activities.setSize(1);
    activities[0] = activityOfScan.at(scans_++);
    return 1;
  }

 private:
  size_t scans_ = 0;
  kgp_SpatialGraph graph_ = makeGraph({{0, 5, 5}, {1, 10, 5}});
};

TEST(BitFaceFinder, KeepsTheStrongestViewOfAFaceWithItsRoll) {
  const auto detector = krt_new<SpotDetector>();
  detector->activityOfScan = {0.2f, 0.3f, 0.1f, 0.8f};
  qfr_QbfFaceFinder finder;
  finder.detector.object = detector;
  kim_ByteImage picture = flatPicture(90, 60);
  picture(65, 20) = 255;
  kpi_CommonDCR record = recordWith(picture).dcr();
  record.make<kbs_FloatArr>(kpi_POSE_INFO);  // of a face that another finder found
  EXPECT_TRUE(nodeLiesAt(qmx_DCR(finder.in(record).out()), 1, 75, 20));

  const float steps[] = {90, 90};
  EXPECT_FATAL(finder.execute("set roll", steps));
  finder.execute("set roll step range", steps);
  const qmx_DCR result(finder.in(record).out());
  EXPECT_FLOAT_EQ(result.confidence(), 0.9f);
  EXPECT_TRUE(nodeLiesAt(result, 0, 65, 20));
  EXPECT_TRUE(nodeLiesAt(result, 1, 65, 10));
  EXPECT_EQ(result.dcr().item<kgp_SpatialGraph>(kpi_FACADE_GRAPH).principalMat,
            kts_Float3DMat::diagonal(1));
  EXPECT_EQ(result.dcr().findObject(kpi_POSE_INFO), nullptr);
  EXPECT_FALSE(finder.out().approved());
  detector->activityOfScan.resize(10, 0.5f);
  expectToKeepWaitingFaces(finder, record);

  const float reversed[] = {60, 40};
  finder.execute("set range", reversed);
  EXPECT_EQ(detector->range, std::pair(60.0f, 60.0f));
}

}  // namespace
