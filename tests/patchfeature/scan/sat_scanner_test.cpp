/*
 * Checks how a picture is searched window by window and scale by scale, and what is made of the
 * windows. A scanner takes its patch size and borders first, then a picture through init or
 * setImage, and only then can it be moved. Windows are reached by position, by region or by
 * stepping through the scales. On top of that the roll estimate is tried on planted patterns, and
 * the block scan is held against a plain loop that serves as its model.
 */
#include <gtest/gtest.h>

#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/landmark/local_scanner.h"
#include "patchfeature/planted.h"
#include "patchfeature/scan/plain_scan.h"
#include "patchfeature/scan/roll_estimator.h"
#include "support/expect_fatal.h"
#include "support/vector_levels.h"

namespace {

// The scaled image is one pixel smaller than the picture each way, plus the border on both sides:
// 100 gives 99 + 2 * 2. Border pixels are 128, and the picture begins at (borderWidth,
// borderHeight).
TEST(SatScanner, RisesThroughTheScalesAtWhichAWindowFits) {
  qpf_SatScanner scanner;
  scanner.borderWidth = 2;
  scanner.borderHeight = 3;
  scanner.init(flatPicture(100, 100, 7), {});
  EXPECT_EQ(scanner.paddedWidth(), 99 + 4);
  EXPECT_EQ(scanner.scaledImage()(1, 3), 128);
  EXPECT_EQ(scanner.scaledImage()(2, 3), 7);
  while (scanner.nextScale()) continue;
  // 3.797 is 1.1 to the 14th power. It leaves 99 / 3.797, about 26 pixels; one more step would
  // leave under 24.
  EXPECT_NEAR(scanner.scale(), 3.797, 1e-3);

  // A step of 1 would never reach a larger scale, so nextScale refuses it. Settings are judged
  // when they are used, not when they are assigned.
  scanner.scaleStep = 1;
  EXPECT_FATAL(scanner.nextScale());
  scanner.borderHeight = 32;
  EXPECT_FATAL(scanner.init(flatPicture(100, 100), {}));
}

TEST(SatScanner, MovesOnlyToWindowsInsideThePicture) {
  kim_ByteImage picture = flatPicture(101, 81);
  picture(40, 20) = picture(41, 20) = 0;
  qpf_SatScanner scanner;
  scanner.init(picture, {});
  EXPECT_TRUE(scanner.setPosition(76, 55));
  EXPECT_FALSE(scanner.setPosition(77, 0));
  EXPECT_FALSE(scanner.setPosition(0, 56));
  EXPECT_FALSE(scanner.moveToWindow({-3, 0, 1}));
  // At scale 2 the window's corner goes to (20, 10), whose pixel comes from the two zeros planted
  // at (40, 20) and (41, 20). Rounding 20.5 up or 9.5 down would miss them.
  ASSERT_TRUE(scanner.moveToWindow({41, 19, 2}));  // 20.5 and 9.5 go to the even side
  EXPECT_EQ(*scanner.windowPixels(), 0);
  EXPECT_TRUE(scanner.moveToWindow({50, 50, 5}));  // too large: the picture stays
  EXPECT_EQ(scanner.scale(), 2);
  EXPECT_FATAL(scanner.moveToWindow({0, 0, 1.5f}));

  // Ten pixels are too narrow for a window. init accepts such a picture, and the move then answers
  // false.
  scanner.init(flatPicture(10, 100), {});
  EXPECT_FALSE(scanner.moveToWindow({0, 0, 1}));
}

TEST(LocalScanner, VisitsItsRegionAndJudgesNeitherFlatWindowsNorThoseOutside) {
  const qpf_RectFeature zero;
  qpf_LocalScanner scanner;
  scanner.patchWidth = 9;  // at this size the float variance of a white window is not 0
  scanner.patchHeight = 31;
  kim_ByteImage picture = flatPicture(40, 40, 255);
  picture(0, 0) = picture(39, 39) = 0;
  scanner.setImage(picture);

  // The region is cut to the picture, which leaves 12 - 9 = 3 places across and 33 - 31 = 2 down,
  // six windows. Only the first holds the black corner, so it alone gets the feature's 0; the flat
  // ones get -1.
  scanner.setRegion({-5, -5, 12, 33});
  std::vector<float> activities;
  // setRegion already stands on the first window, so the activity is read before next is called.
  do activities.push_back(scanner.windowActivity(zero, 0));
  while (scanner.next(1));
  EXPECT_EQ(activities, (std::vector<float>{0, -1, -1, -1, -1, -1}));

  // The first region keeps clear of both black corners. In the second, a window from column 32
  // would need 41 columns of 40. The third lies wholly outside.
  for (const kts_IntRect& region :
       {kts_IntRect(1, 0, 30, 40), kts_IntRect(32, 9, 60, 60), kts_IntRect(90, 90, 200, 200)}) {
    scanner.setRegion(region);
    for (const float activity : scanner.regionActivities(zero, 0)) EXPECT_EQ(activity, -1);
  }
}

// Bins count when they lie less than half the width from the centre: 181 reaches a quarter turn,
// 180 just misses it. The range around 170 passes 180, and the half turn is answered as -180. With
// a width of 0 nothing is found and the answer is 0, not the centre.
TEST(RollEstimator, AnswersTheStrongestBinNearTheCentre) {
  const kbs_ObjectRef estimator =
      objectFrom("qpf_RollEstimator 1.00 feature arr = " + collectionText({patternFeature()}));
  const struct {
    int32_t quarterTurns;
    float centre, width, roll;
    bool found;
  } cases[] = {{0, 0, 361, 0, true},   {1, 0, 181, 90, true}, {2, 170, 40, -180, true},
               {3, 0, 181, -90, true}, {1, 0, 180, 0, false}, {1, 90, 0, 0, false}};
  for (const auto& [quarterTurns, centre, width, roll, found] : cases) {
    kim_ByteImage picture = flatPicture(40, 40);
    plant(picture, 5, 6, 24, quarterTurns);
    qpf_SatScanner scanner;
    scanner.init(picture, {});
    float activity = 0;
    EXPECT_EQ(
        scanner.estimateRoll(estimator.as<qpf_RollEstimator>(), 5, 6, centre, width, &activity),
        roll);
    EXPECT_EQ(activity > 0, found);
  }
}

// The range of 45 around 80 takes in a quarter turn, but then the 24 by 12 feature needs 24 rows
// of a picture with 20. The caller may pass no place for the activity.
TEST(RollEstimator, KeepsTheCentreWhenTheTurnedFeatureHasNoRoom) {
  std::mt19937 random(1);
  qpf_RollEstimator estimator;
  estimator.featureArr.appendEmpty().setClone(randomRectFeature({24, 12}, 5, random));
  qpf_SatScanner scanner;
  scanner.patchHeight = 12;
  scanner.init(flatPicture(40, 20), {});
  EXPECT_EQ(scanner.estimateRoll(estimator, 0, 0, 80, 45, nullptr), 80);
}

TEST(BlockScan, FindsWhatThePlainLoopFinds) {
  std::mt19937 random(2);
  kim_ByteImage picture = flatPicture(83, 61);
  // The block from column 50 on, down to row 40, stays flat, so the contrast threshold has windows
  // to turn down.
  for (int32_t i = 0; i < 83 * 61; ++i)
    if (i % 83 < 50 || i / 83 > 40) picture.data()[i] = uint8_t(random());
  qpf_SatScanner scanner;
  scanner.patchHeight = 18;
  scanner.borderWidth = 3;
  scanner.init(picture, {});
  const qpf_RectFeature pre = randomCascade(scanner, {2}, random);
  const qpf_RectFeature upright = randomCascade(scanner, {2, 3, 4}, random);
  qpf_CompactRectFeature turned(upright);
  turned.rotateClockwise();  // higher than the window
  const std::vector<qpf_ScanChannel> channels = {{&upright, 0.8f, 1, 2, 3, 4}, {&turned, 1.5f}};

  // One object serves all the strides and vector levels, so nothing kept from one run may show in
  // the next.
  qpf_BlockScan blockScan;
  atEveryVectorLevel([&] {
    for (const int32_t stride : {1, 2, 3, 4, 9, 70}) {
      const qpf_PreScan preScan{&pre, stride, 0.1f, scanner.patchSize()};
      const float threshold = qpf_contrastThreshold(scanner.patchSize(), 30);
      qde_DetInfoArr hits, expectedHits;
      qde_DetInfo best, expectedBest;
      best.act = expectedBest.act = -FLT_MAX;
      scanner.init(picture, {});
      do {
        // Both scans must run before nextScale, since they read the same scaled image. Results are
        // compared as bytes, so the order of the hits and the last bit of each activity count too.
        blockScan.run(scanner, preScan, channels, threshold, hits, best);
        plainScan(scanner, preScan, channels, threshold, expectedHits, expectedBest);
      } while (scanner.nextScale());
      // A stride of 70 is wider than the room a window has to move in 83 columns, so few windows
      // are tried.
      EXPECT_EQ(hits.size() > 100, stride < 70);
      EXPECT_TRUE(written(hits, ksm_BINARY) == written(expectedHits, ksm_BINARY)) << stride;
      EXPECT_EQ(written(best, ksm_BINARY), written(expectedBest, ksm_BINARY)) << stride;
    }
  });
}

}  // namespace
