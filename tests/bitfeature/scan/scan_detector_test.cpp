#include "bitfeature/scan/scan_detector.h"

#include <gtest/gtest.h>

#include "bitfeature/scan/plain_scan.h"
#include "support/expect_fatal.h"
#include "support/faces.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

using Hits = std::vector<Hit>;

class Detector {
 public:
  explicit Detector(const ScanModel& model) { readFrom(model.text(), detector); }

  Hits detect(const kim_ByteImage& picture) {
    return hits(detector.detect(picture, windows_, activities_));
  }
  Hits verify(const kim_ByteImage& picture, const std::vector<kts_Float3DVec>& given) {
    kts_Float3DVecArr candidates;
    for (const kts_Float3DVec& window : given) candidates.append(window);
    return hits(detector.verify(picture, candidates, windows_, activities_));
  }

  qbf_ScanDetector detector;

 private:
  Hits hits(int32_t count) const {
    EXPECT_EQ(count, windows_.size());
    Hits all;
    for (int32_t i = 0; i < count; ++i)
      all.push_back({windows_[i].x, windows_[i].y, windows_[i].z, activities_[i]});
    return all;
  }

  kts_Float3DVecArr windows_;
  kbs_FloatArr activities_;
};

kim_ByteImage twoPatterns() {
  kim_ByteImage picture = flatPicture(160, 120);
  plantPattern(picture, 1, 11, 71);
  plantPattern(picture, 1, 80, 20, 2);
  return picture;
}

ScanModel chainOf(const std::string& second) {
  return {collectionText({patternDetectorText(1), second}),
          collectionText({bitParamText(4, 1), bitParamText(3, 0)})};
}

const Hit noWindow = {0, 0, 0, -1};
const Hit smallPattern = {11, 71, 1, 1};

TEST(BitScanDetector, AnApplicationFindsThePatternAtTwoScalesAndNothingInAFlatPicture) {
  qmx_GeneralModule finder;
  readModelText(finder,
                "qfr_QbfFaceFinder 1.00 detector = " + ScanModel{patternDetectorText(1)}.text());
  const auto run = [&](const kim_ByteImage& picture) {
    qmx_DCR record;
    record.putGrayByteImage(picture.data(), unsigned(picture.width()), unsigned(picture.height()));
    record >> finder;
  };
  run(twoPatterns());
  std::vector<kts_Float2DVec> leftEyes;
  for (qmx_DCR face = finder.out(); face.approved(); face = finder.out())
    leftEyes.push_back({face.nodeXPosition(0), face.nodeYPosition(0)});
  ASSERT_EQ(leftEyes.size(), 2u);
  if (leftEyes[0].x > leftEyes[1].x) std::swap(leftEyes[0], leftEyes[1]);
  EXPECT_LT((leftEyes[0] - kts_Float2DVec(17, 79)).norm(), 0.01);
  EXPECT_LT((leftEyes[1] - kts_Float2DVec(92, 36)).norm(), 1.5);

  run(flatPicture(160, 120));
  EXPECT_FALSE(finder.out().approved());
}

TEST(BitScanDetector, FindsWhatThePlainLoopFinds) {
  const kim_ByteImage picture = noisePicture(131, 77);
  ScanModel model = {randomCascadeText(picture, 3)};
  model.overlap = 1;
  qbf_Scanner scanner;
  const Hits expected = plainScan(scanner, picture, objectFrom(model.feature).as<qbf_Feature>());
  ASSERT_GT(expected.size(), 100u);
  Detector detector(model);
  atEveryVectorLevel([&] { EXPECT_EQ(detector.detect(picture), expected); });
}

TEST(BitScanDetector, APreScanMovesItsHitsToTheBestWindowNearby) {
  ScanModel model = {patternDetectorText(1)};
  model.stride = 2;
  model.scaleStep = 100;
  const Hits all = Detector(model).detect(twoPatterns());
  EXPECT_EQ(all.front(), smallPattern);
  EXPECT_LT(all.back().activity, 0) << "without stages every grid window is a hit, and stays one";

  model.level = 1;
  model.feature = cascadeText({patternDetectorText(1), patternDetectorText(1)}, {-1.6f, -1});
  const Hits few = Detector(model).detect(twoPatterns());
  EXPECT_EQ(few.front(), (Hit{11, 71, 1, 1.15f}));
  EXPECT_LT(few.size(), all.size());
}

TEST(BitScanDetector, AChainAveragesItsActivitiesAndGuessesByHowFarAWindowGot) {
  const std::string half = cascadeText({patternDetectorText(1, {3, 0})}, {0});
  EXPECT_EQ(Detector(chainOf(half)).detect(twoPatterns()).front(), (Hit{11, 71, 1, 0.75f}));

  Detector rejecting(chainOf(cascadeText({patternDetectorText(1, {3, 0})}, {1.5f})));
  EXPECT_EQ(rejecting.detect(twoPatterns()), (Hits{{11, 71, 1, -0.375f}}));
  EXPECT_EQ(rejecting.verify(twoPatterns(), {{11, 71, 1}}), (Hits{{11, 71, 1, -0.375f}}));
}

TEST(BitScanDetector, TheRangeSelectsTheScales) {
  Detector detector({patternDetectorText(1)});
  detector.detector.setRange(24, 48);
  EXPECT_EQ(detector.detect(twoPatterns()),
            (Hits{{80, 20, 2, detector.detect(twoPatterns())[0].activity}}));
  detector.detector.setRange(3, 13);
  EXPECT_EQ(detector.detect(twoPatterns()), Hits{smallPattern});
}

TEST(BitScanDetector, VerifiesOnlyWindowsInsideThePicture) {
  const kim_ByteImage picture = twoPatterns();
  Detector detector({patternDetectorText(1)});
  EXPECT_EQ(detector.verify(picture, {}), Hits());
  EXPECT_EQ(detector.verify(picture, {{0, 0, 0}}), Hits{noWindow});
  EXPECT_EQ(detector.verify(picture, {{11 + 171, 70, 1}, {11 - 171, 72, 1}, {1e30f, NAN, 1}}),
            Hits{noWindow});
  EXPECT_EQ(detector.verify(picture, {{0, 0, 9}}), Hits{noWindow});
  EXPECT_EQ(
      detector.verify(picture, {{40, 40, 1}, {11.2f, 70.9f, 1}, {80, 20, 2}, {0, 0, 50}}).size(),
      2u);
  EXPECT_FATAL(detector.verify(picture, {{80, 20, 2}, {11, 71, 1}}));
}

TEST(BitScanDetector, PicturesWithoutRoomGiveNoWindow) {
  Detector detector({patternDetectorText(1)});
  for (const kim_ByteImage& picture :
       {flatPicture(12, 300), flatPicture(9, 300), kim_ByteImage()}) {
    EXPECT_EQ(detector.detect(picture), Hits{noWindow});
    EXPECT_EQ(Detector({patternDetectorText(1)}).verify(picture, {{0, 0, 1}}), Hits{noWindow});
  }
  EXPECT_EQ(detector.detect(twoPatterns()).size(), 2u);
}

// The second feature accepts every window. Its box is 61 samples high, and at scale 2 the picture
// is only 60.
TEST(BitScanDetector, AScaleWithoutRoomForALaterBoxLosesOnlyItsOwnWindows) {
  Detector detector({collectionText({patternDetectorText(1), cascadeText({}, {})}),
                     collectionText({bitParamText(4, 1), bitParamText(30, 1)}), 2});
  const Hits hits = detector.detect(twoPatterns());
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].scale, 1);
}

TEST(BitScanDetector, IncompleteModelsAreFatal) {
  const std::string feature = patternDetectorText(1), param = bitParamText(4, 1);
  for (const ScanModel& model : std::vector<ScanModel>{
           {"NULL"},
           {param},
           {cascadeText({}, {})},
           {feature, "NULL"},
           {feature, feature},
           {collectionText({feature}), param},
           {collectionText({feature, feature}), collectionText({param})},
           {feature, param, 1},
       })
    EXPECT_FATAL(Detector(model).detect(flatPicture(60, 60)));
  qde_DetInfoArr records;
  EXPECT_FATAL(Detector({feature}).detector.detect(flatPicture(60, 60), records));
}

TEST(BitScanDetector, StreamForms) {
  const std::string sizes =
      "patch width =   20\npatch height =  -1\nmin def scale = 2\nmax def scale = 5\n"
      "scale step =    1.5\noverlap thr =   0.5\n";
  const std::string parts =
      "bit param =     kbs_ObjectRef to NULL \nfeature =       kbs_ObjectRef to NULL \n"
      "ref graph = kbs_ObjectRef to NULL \n";
  const std::string newest = "qbf_ScanDetector 1.04\n" + sizes +
                             "border width =  1\nborder height = 2\n" + parts +
                             "ref id 1 =  3\nref id 2 =  4\npre scan stride = 5\n"
                             "pre scan level =  6\npre filter = true\n";
  qbf_ScanDetector detector;
  expectForm(newest, detector);
  readFrom("qbf_ScanDetector 1.00\n" + sizes + parts, detector);
  EXPECT_EQ(written(detector), newest);
}

}  // namespace
