/*
 * Checks a detector in two stages, in which a bit feature finds the likeliest window and an
 * optional patch feature then judges it. Detectors are built from text, with the patch feature as
 * the last field, and run on a picture with one planted pattern. Detection gives one window and
 * one activity even when nothing is found, so the sign of the activity tells success from failure.
 * The last test looks at the padded grey image that such scans read.
 */
#include "patchfeature/scan/scan_detector.h"

#include <gtest/gtest.h>

#include "bitfeature/bit_models.h"
#include "bitfeature/scan/scan_detector.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// Answers `activity` to any patch.
std::string constantFeature(float activity, size_t width = 1) {
  std::vector<float> weights(width);
  // The other weights stay 0, so a wider feature gives the same answer and differs only in the
  // room it needs.
  weights[0] = activity;
  return "qpf_PixelFeature 1.00 thr arr = " + arrayText(std::vector<float>(width, -1000)) +
         " wgt arr = " + arrayText(weights) + " patch width = " + std::to_string(width) +
         " patch height = 1\n";
}

std::string detectorText(const std::string& patchFeature) {
  ScanModel model = {patternDetectorText(1)};
  model.scaleStep = 2;
  return "qpf_ScanDetector 1.00 " + model.fields("bit feature = ") +
         "patch feature = " + patchFeature;
}

// The pattern's corner is at (40, 20) whatever its scale, so the right window is {40, 20, scale}.
kim_ByteImage picture(int32_t scale) {
  kim_ByteImage image = flatPicture(120, 100);
  plantPattern(image, 1, 40, 20, scale);
  return image;
}

// The patch feature's activity a becomes tanh(a / 2), about 0.46 for 1. If positive it is averaged
// with the bit feature's 1, giving about 0.73; if negative it stands alone. A feature 100 wide
// placed at column 40 would end at 140 in a picture of 120, so the window is zero and the activity
// -1.
TEST(PatchScanDetector, ThePatchFeatureHasTheLastWord) {
  const float squashed = std::tanh(0.5f);
  const struct {
    std::string patchFeature;
    kts_Float3DVec window;
    float activity;
  } cases[] = {
      {"NULL", {40, 20, 1}, 1},
      {constantFeature(1), {40, 20, 1}, (1 + squashed) / 2},
      {constantFeature(-1), {40, 20, 1}, -squashed},  // the best guess
      {constantFeature(1, 100), {0, 0, 0}, -1},       // reaches beyond the picture
  };
  kts_Float3DVecArr windows;
  kbs_FloatArr acts;
  for (const auto& test : cases) {
    qpf_ScanDetector detector;
    readFrom(detectorText(test.patchFeature), detector);
    ASSERT_EQ(detector.detect(picture(1), windows, acts), 1);
    // A confirmed window must be exact, while a rejected one need only be near.
    EXPECT_LE((windows[0] - test.window).norm(), test.activity > 0 ? 0 : 1.5);
    EXPECT_FLOAT_EQ(acts[0], test.activity);

    // verify answers 1 in each of the cases, even with a patch feature that says -1 or does not
    // fit, so that feature has no say here.
    kts_Float3DVecArr candidates;
    candidates.append({40, 20, 1});
    ASSERT_EQ(detector.verify(picture(1), candidates, windows, acts), 1);
    EXPECT_EQ(acts[0], 1);
  }
}

TEST(PatchScanDetector, AThumbnailGivesNoWindow) {
  qpf_ScanDetector detector;
  readFrom(detectorText(constantFeature(1)), detector);
  // With nodes 12 pixels apart at scale 1, a distance of 90 means a scale of 7.5 and a window of
  // about 180 pixels, more than the largest side here. An empty picture must also give an answer
  // of -1.
  detector.setRange(90, 200);
  kts_Float3DVecArr windows;
  kbs_FloatArr acts;
  for (const int32_t side : {64, 1, 0}) {
    ASSERT_EQ(detector.detect(flatPicture(side, side), windows, acts), 1);
    EXPECT_EQ(acts[0], -1);
  }
}

TEST(PatchScanDetector, TakesOverABitDetectorWithoutItsRange) {
  qbf_ScanDetector bitDetector;
  readFrom(ScanModel{patternDetectorText(1)}.text(), bitDetector);
  kts_Float3DVecArr expectedWindows, windows;
  kbs_FloatArr expectedActs, acts;
  ASSERT_EQ(bitDetector.detect(picture(2), expectedWindows, expectedActs), 1);
  // This range would shut out the pattern at scale 2, whose nodes are 24 apart. It is set after
  // the expected result is taken, so the copy finds the pattern only if it leaves the range
  // behind.
  bitDetector.setRange(12, 13);

  qpf_ScanDetector detector;
  readFrom(detectorText(constantFeature(-1)), detector);
  detector.copy(bitDetector);
  ASSERT_EQ(detector.detect(picture(2), windows, acts), 1);
  EXPECT_LT((windows[0] - kts_Float3DVec(40, 20, 2)).norm(), 1.5);
  // The same activity as the bit detector's shows that the patch feature read before, which
  // answers -1, no longer takes part.
  EXPECT_EQ(acts[0], expectedActs[0]);
  EXPECT_TRUE(written(detector).starts_with("qpf_ScanDetector 1.00\npatch width =   24\n"));
  detector.detect(flatPicture(120, 100), windows, acts);
  EXPECT_LT(acts[0], 0);
}

// The reference nodes are 12 pixels apart at scale 1, and each scale doubles the one before.
TEST(PatchScanDetector, KeepsToItsRange) {
  // Both limits are included: 12 and 24 are each found when they are the smallest distance
  // allowed. The same detector is used throughout, so each setRange must replace the last one
  // entirely.
  const struct {
    float minDistance, maxDistance;
    bool findsSmall, findsLarge;
  } cases[] = {{12, 30, true, true}, {6, 18, true, false}, {24, 30, false, true}};
  qpf_ScanDetector detector;
  readFrom(detectorText("NULL"), detector);
  const auto finds = [&](int32_t scale) {
    kts_Float3DVecArr windows;
    kbs_FloatArr acts;
    detector.detect(picture(scale), windows, acts);
    // A hit at another scale does not count as finding the pattern.
    return acts[0] > 0 && windows[0].z == float(scale);
  };
  for (const auto& c : cases) {
    detector.setRange(c.minDistance, c.maxDistance);
    EXPECT_EQ(std::pair(finds(1), finds(2)), std::pair(c.findsSmall, c.findsLarge))
        << c.minDistance;
  }
}

TEST(PatchScanDetector, MismatchedPartsAreFatal) {
  const std::string otherWidth = replaced(detectorText("NULL"), "-1", "20");
  kts_Float3DVecArr windows;
  kbs_FloatArr acts;
  // Reading and detecting stand in one expression, so the mismatch may be refused at either step.
  for (const std::string& text : {otherWidth, detectorText(bitParamText(1, 0))})
    EXPECT_FATAL(objectFrom(text).as<qpf_ScanDetector>().detect(picture(1), windows, acts));
}

TEST(PatchScanner, KeepsTheGreyImageInABorderOfZeros) {
  qpf_Scanner scanner;
  expectForm(
      "qpf_Scanner 1.00\npatch width =   4\npatch height =  4\nmin scale =     1\n"
      "max scale =     6\nscale step =    1.1\nborder width =  6\nborder height = 8\n"
      "pre filter = false\nmin width =  -1\nmin height = -1\n",
      scanner);
  const kim_ByteImage image = noisePicture(20, 30);
  scanner.init(image, {});
  const kim_ByteImage& grey = scanner.greyImage();
  // The grey image is one pixel smaller than the picture, plus two borders: 19 + 2 * 6 = 31 and 29
  // + 2 * 8 = 45.
  EXPECT_EQ(grey.width(), 31);
  EXPECT_EQ(grey.height(), 45);
  EXPECT_EQ(grey.data()[scanner.windowIndex({3, 5})], image(3, 5));
  // These are the neighbours just left of and above the first pixel (6, 8), and the first ones
  // past the right and lower edges, 6 + 19 and 8 + 29. Their OR is 0 only if each of them is 0.
  EXPECT_EQ(grey(5, 8) | grey(6, 7) | grey(25, 8) | grey(6, 37), 0);
}

}  // namespace
