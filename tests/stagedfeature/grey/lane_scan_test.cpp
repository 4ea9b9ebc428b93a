// The scan in lanes against the plain loop, with random models of every build.
#include "stagedfeature/feature/sequence.h"
#include "stagedfeature/grey/advanced_detector.h"
#include "stagedfeature/grey/channel_detector.h"
#include "stagedfeature/rect_models.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

// One seed fixes a whole scan: parameters, models, rectangles and picture all come from a single
// generator in the order of the constructor. An added, dropped or moved draw therefore changes
// everything drawn after it, and with it the counts of scans with hits that the tests demand.
class RandomScan {
 public:
  explicit RandomScan(uint32_t seed) : random_(seed) {
    GreyScanParam& param = detector.scanParam;
    param.patchSize.width = from(4, 14);
    param.patchSize.height = from(4, 14);
    param.scaleStep = 1.4f;
    param.minVariance = std::array{-1.0f, 0.0f, 1500.0f}[size_t(from(0, 2))];
    param.borderWidth = from(0, 3);
    param.borderHeight = from(0, 3);
    param.borderSoftening = float(from(0, 1)) * 0.7f;
    // Three of the seven entries are 1, so fine steps come up most often. All channels of the scan
    // share the value, which `addChannel` halves: 3 gives a `transDev` of 1.5.
    const int32_t step = std::array{1, 1, 1, 2, 3, 4, 9}[size_t(from(0, 6))];
    // About one scan in three gets a section height. With a patch height of 10 and a step of 3 it
    // is 10 + 2 + (0 to 9), so 12 to 21, never less than the patch.
    if (from(0, 2) == 0) param.sectionHeight = param.patchSize.height + step / 2 * 2 + from(0, 9);

    kgp_SpatialGraph eyes;
    readFrom(R"(kgp_SpatialGraph 1.01 raw tag = "" spatial tag = ""
        principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) ) nodes:
        id = 0 bf = 0X1 pos = ( 0, 0, 0 ) id = 1 bf = 0X1 pos = ( 10, 0, 0 ) end_of_nodes)",
             eyes);
    detector.referenceGraph.setClone(eyes);
    detector.refId2 = 1;
    detector.setRange(float(from(9, 14)), 1000);
    detector.setRollRange(0, float(from(0, 1) * 90));
    detector.rollRefinement = false;
    // No face has that many hits, so `detect` gives the best window.
    detector.internalSensitivity = -1000000;
    // The count is drawn once, before the first `addChannel` draws its own numbers. There may be
    // no pre channel, but at least one main channel follows.
    for (int32_t i = from(0, 2); i > 0; --i) addChannel(detector.preChannels, step);
    for (int32_t i = from(1, 2); i > 0; --i) addChannel(detector.mainChannels, step);
    // These rectangles may start left of or above the picture, or lie wholly beyond it, and may
    // have equal edges.
    for (int32_t i = from(0, 2); i > 0; --i) {
      const int32_t x = from(-9, 50), y = from(-9, 70);
      detector.addObject(kts_IntRect(x, y, x + from(0, 15), y + from(0, 15)));
    }
    makePicture();
  }

  // All hits and the best window, to the last bit.
  std::string result(GreyDetector& scanning, bool inLanes) const {
    // Set on each call, so that one detector can run both ways in turn. `hits` must be read after
    // `detect`, and belongs to the latest run.
    scanning.scanInLanes = inLanes;
    qde_DetInfoArr best;
    scanning.detect(image_, best);
    return written(scanning.hits(), ksm_BINARY) + written(best, ksm_BINARY);
  }
  std::string result(bool inLanes) { return result(detector, inLanes); }

  // The first pre and main features as three pairs of channels, which are opened by index.
  qlf_ChannelDetector channelDetector() const {
    qlf_ChannelDetector paired;
    paired.scanParam = detector.scanParam;
    paired.rollRefinement = false;
    paired.defaultHitLimit = INT32_MAX;
    paired.setRollRange(-180, 360);
    kbs_ObjectList row;
    readFrom(R"(kbs_ObjectList kbs_StringObj "row" end_of_list)", row);
    // A scan may have no pre channels, and then the row holds only its name and the main feature.
    for (const qlf_ChannelArr* channels : {&detector.preChannels, &detector.mainChannels})
      if (channels->featureList.size() > 0) row.appendEmpty() = channels->featureList[0];
    paired.featureList.appendEmpty().setClone(row);
    readFrom(R"(kbs_ObjectList kbs_StringListObj "row" "reference;" "mirrorhor;" "roll 90;"
        end_of_list end_of_list)",
             paired.channelInstructions);
    return paired;
  }

  qlf_AdvancedDetector detector;

 private:
  int32_t from(int32_t lowest, int32_t highest) { return randomFrom(random_, lowest, highest); }

  void addChannel(qlf_ChannelArr& channels, int32_t step) {
    qlf_Sequence sequence;
    for (int32_t i = 0, count = from(1, 2); i < count; ++i) {
      // The first element gets i = 0 and so keeps the width of the window; the second may be up to
      // 2 wider.
      const int32_t excess = i * from(0, 2);  // Later elements may be larger than the window.
      auto feature = randomCascade(random_, detector.patchWidth() + excess, detector.patchHeight());
      feature.records[from(0, 21)].argWeight = UINT16_MAX;  // Its argument wraps around.
      feature.minVariance = float(from(0, 1) * 1000);
      feature.poseSpecs.transDev = 0.5f * float(step);
      // Integer division comes first: 0, 1 and 2 give 0, and only 3 gives 30.
      feature.poseSpecs.pan = float(from(0, 3) / 3 * 30);
      sequence.arr.appendEmpty().setClone(feature);
    }
    sequence.activateAllStages();
    // An element without stages keeps the channel out of the lanes.
    if (from(0, 7) == 0) sequence.arr.appendEmpty().setClone(withoutStages(sequence.element(0)));
    // Set after the element without stages may have joined, so that it counts as active too.
    sequence.activeSize = sequence.arr.size();
    // A lone element goes in as a plain feature, longer ones as a sequence, so the scans meet both
    // forms.
    const bool bare = sequence.arr.size() == 1;
    channels.featureList.appendEmpty().setClone(bare ? sequence.element(0) : sequence);
  }

  static qlf_CompactRectFeature withoutStages(const qlf_Feature& model) {
    qlf_CompactRectFeature feature;
    feature.setSpecs(model.specs());
    return feature;
  }

  // Noise with a flat and a nearly flat stripe, sometimes higher than a band.
  void makePicture() {
    // The picture may be smaller than the patch, down to a single pixel.
    const int32_t width = from(1, 60), height = from(1, 110);
    image_ = noisePicture(random_, width, height);
    // In the left part of the lower half all pixels are 255, except that in rows with y % 32 of 29
    // to 31 every fifth is 254.
    for (int32_t y = height / 2; y < height; ++y)
      for (int32_t x = 0; x < width / 2; ++x) image_(x, y) = 255 - (y % 32 > 28 && x % 5 == 0);
  }

  std::mt19937 random_;
  kim_ByteImage image_;
};

TEST(LaneScan, GivesTheHitsAndBitsOfThePlainLoop) {
  int32_t scansWithHits = 0;
  for (uint32_t seed = 0; seed < 150; ++seed) {
    RandomScan scan(seed);
    const std::string plain = scan.result(false);
    // Counted before the runs in lanes replace the hits. Two empty results would agree trivially,
    // hence the lower limit on this count below.
    scansWithHits += scan.detector.hits().size() > 0;
    atEveryVectorLevel([&] { EXPECT_TRUE(scan.result(true) == plain) << "seed " << seed; });
  }
  EXPECT_GT(scansWithHits, 70);
}

TEST(LaneScan, OpensChannelsByIndexAsThePlainLoopDoes) {
  int32_t scansWithHits = 0;
  for (uint32_t seed = 300; seed < 360; ++seed) {
    const RandomScan scan(seed);
    qlf_ChannelDetector detector = scan.channelDetector();
    const std::string plain = scan.result(detector, false);
    scansWithHits += detector.hits().size() > 0;
    atEveryVectorLevel(
        [&] { EXPECT_TRUE(scan.result(detector, true) == plain) << "seed " << seed; });
  }
  EXPECT_GT(scansWithHits, 25);
}

TEST(LaneScan, FindsTheSameWithASlidingSection) {
  for (uint32_t seed = 200; seed < 230; ++seed) {
    RandomScan scan(seed);
    scan.detector.setRollRange(0, 0);  // A turned channel may find no room in a section.
    const std::string asMade = scan.result(true);
    int32_t& sectionHeight = scan.detector.scanParam.sectionHeight;
    // Tests both directions: a scan made with sections loses them, and one without gets 25, which
    // is more than the largest patch height of 14.
    sectionHeight = sectionHeight > 0 ? 0 : 25;
    EXPECT_TRUE(scan.result(true) == asMade) << "seed " << seed;
  }
}

}  // namespace
