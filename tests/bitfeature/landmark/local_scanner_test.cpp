#include "bitfeature/landmark/local_scanner.h"

#include <gtest/gtest.h>

#include <set>

#include "bitfeature/bit_models.h"
#include "bitfeature/landmark/local_scan_info.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

// Its positions are 10 to 13 in x and y, with the indices 0 to 15.
void placeInSmallRegion(qbf_LocalScanner& scanner) {
  scanner.patchWidth = scanner.patchHeight = 4;
  scanner.setImage(noisePicture(40, 40), {});
  scanner.setRegion({10, 10, 18, 18});
}

TEST(LocalBitScanner, ThePhasesTogetherReachEveryPixelOnce) {
  kim_ByteImage picture(64, 64);
  picture.fill(0);
  for (int32_t i = 0; i < 16; ++i) picture(21 + i % 4, 18 + i / 4) = 255;
  qbf_LocalScanner scanner;
  scanner.patchWidth = scanner.patchHeight = 2;
  scanner.scaleExp = 2;
  scanner.setImage(picture, {});
  scanner.setRegion({16, 16, 32, 32});
  std::multiset<std::pair<float, float>> corners;
  do {
    do {
      const kts_Float2DVec corner = scanner.positionOf(scanner.positionIndex());
      corners.insert({corner.x, corner.y});
      if (corner == kts_Float2DVec(21, 18)) {
        EXPECT_EQ(scanner.columnWords()[0], 1u) << "the square is exactly one sample here";
        EXPECT_EQ(scanner.columnWords()[1], 0u);
      }
    } while (scanner.next());
  } while (scanner.nextPhase());
  EXPECT_EQ(corners.size(), 64u);
  for (int32_t i = 0; i < 64; ++i) EXPECT_EQ(corners.count({16 + i % 8, 16 + i / 8}), 1u);
  EXPECT_FALSE(scanner.nextPhase());
}

TEST(LocalBitScanner, IndicesOutsideTheRegionAreFatal) {
  qbf_LocalScanner scanner;
  placeInSmallRegion(scanner);
  scanner.moveTo(15);
  EXPECT_EQ(scanner.positionIndex(), 15);
  EXPECT_FATAL(scanner.moveTo(16));
  EXPECT_FATAL(scanner.moveTo(-1));
  scanner.patchHeight = 6;
  EXPECT_EQ(scanner.centreOf(0), kts_Float2DVec(12, 13));
  scanner.setRegion({36, 5, 90, 20});
  EXPECT_EQ(scanner.positionOf(3), kts_Float2DVec(36, 5));
  EXPECT_FATAL(scanner.moveTo(0));
  EXPECT_FATAL(
      readFrom("qbf_LocalScanner 1.00 patch width = 4 patch height = 4 scale exp = 16", scanner));
}

TEST(LocalScanInfo, TheDeepestLevelDecides) {
  const struct {
    bool weighted;
    float second[2];  // what level 1 gives the two candidates
    float activity;
    kts_Float2DVec position;
  } cases[] = {
      {false, {0.125f, 0.25f}, 0.25f, {14, 13}},
      {false, {-0.5f, -0.75f}, -0.25f, {12, 12}},
      {true, {0.125f, 0.25f}, 0.75f, {13, 12.5f}},
      {true, {0, 0.25f}, 0.5f, {14, 13}},
  };
  qbf_LocalScanner scanner;
  placeInSmallRegion(scanner);
  for (const auto& test : cases) {
    qbf_LocalScanInfo info;
    info.weightedBestPosition = test.weighted;
    info.reset();
    info.addCandidate(0, 0.5f);
    info.addCandidate(1, 0);
    info.addCandidate(6, 0.5f);
    info.selectCandidates(0, scanner);
    ASSERT_EQ(info.idxArr.size(), 2);
    for (const int32_t i : {0, 1}) info.rateCandidate(1, i, test.second[i]);
    info.selectCandidates(1, scanner);
    EXPECT_EQ(info.activity(), test.activity);
    EXPECT_EQ(info.position(), test.position);
  }
}

TEST(LocalScanInfo, StreamForms) {
  qbf_LocalScanInfo info;
  expectForm(
      "qbf_LocalScanInfo 1.00\nidx arr =  kbs_IntArr size = 1 ( 4 )\n"
      "act arr =  kbs_FloatArr size = 1 ( 0.5 )\nbest idx = 4\nbest act = 0.5\nbest lvl = 1\n"
      "levels =   2\nbest pos = ( 3, 4 )\nweighted best position = true\n",
      info);
  qbf_LocalScanner scanner;
  expectForm("qbf_LocalScanner 1.00\npatch width =  5\npatch height = 6\nscale exp =    2\n",
             scanner);
}

}  // namespace
