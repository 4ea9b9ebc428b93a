/*
 * Checks the two grey detectors, mostly with the same tests, together with the scan pyramid and
 * the refinement of the roll. The models are texts around one small corner feature, and model()
 * applies changes to them before reading. The pictures hold one bright square whose possible
 * windows are known, so faces() can compare rounded positions, scales and angles exactly. A search
 * that finds nothing still returns one entry with an activity of -1, and several tests rely on it.
 * The last tests run the shipped model over photographs and compare the faces with a recorded
 * list.
 */
#include <numbers>
#include <numeric>

#include "detector/local_detector.h"
#include "image/segm_lc_byte_image.h"
#include "stagedfeature/grey/advanced_detector.h"
#include "stagedfeature/grey/channel_detector.h"
#include "stagedfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"
#include "support/faces.h"
#include "support/model_text.h"
#include "support/stream_forms.h"

namespace {

// The tests change these texts by searching for exact words, so rewording a field here also
// concerns the change lists that name it. The two reference nodes lie 4 pixels apart, which makes
// a distance of 4 stand for scale 1.
const std::string scanFields =
    R"(min variance = 100 scale step = 2 border width = 0 border height = 0
border softening = 0 use border in eff max scale = false section height = 0 overlap thr = 0.3
outlier roll dev = 0 outlier log scale dev = 0 outlier center dev = 0.01 roll refinement = false
ref graph = kgp_SpatialGraph 1.01 raw tag = "" spatial tag = ""
principal mat = kts_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) ) nodes:
id = 0 bf = 0X1 pos = ( 2, 2, 0 ) id = 1 bf = 0X1 pos = ( 6, 2, 0 ) end_of_nodes
ref id 1 = 0 ref id 2 = 1
)";
const std::string channelArr =
    "qlf_ChannelArr 1.00 feature list = kbs_ObjectList kbs_ObjectRef to " + cornerFeature +
    "end_of_list\n";
const std::string advancedModel =
    "qlf_AdvancedDetector 1.02 patch size = (8, 8) min distance = 4 max distance = 100 "
    "min roll = 0 max roll = 0 internal sensitivity = 0 external sensitivity = 0 " +
    scanFields + "pre channels = " + channelArr + "main channels = " + channelArr +
    "pan map = NULL tilt map = NULL local detector = NULL ";
// Each feature entry pairs a pre feature with a main one, here alike except for the tilt. The
// channel table makes four channels of the pair: as it is, mirrored, turned by 90, and both.
const std::string channelModel =
    "qlf_ChannelDetector 1.03 patch size = (8, 8) min default scale = 1 max default scale = -1 "
    "default hit limit = 1 default clipped stages = 0 " +
    scanFields + "feature table: \"corner\" = (" + cornerFeature + "change: \"specs tilt = 9;\", " +
    cornerFeature + R"() end_of_table
    channel table: "corner": ("refe rence ;", "mirrorhor;", "roll 90;" "mirrorhor; roll 90;") end_of_table )";

using Changes = std::initializer_list<std::pair<std::string, std::string>>;

template <class Detector>
Detector model(Changes changes = {}) {
  std::string text = std::is_same_v<Detector, qlf_AdvancedDetector> ? advancedModel : channelModel;
  // Changes are applied in order, each to the result of the one before.
  for (const auto& [from, to] : changes) text = replaced(text, from, to);
  Detector detector;
  readFrom(text, detector);
  return detector;
}

// A bright square whose side is half a window at that scale.
kim_ByteImage pictureWithSquare(int32_t left, int32_t top, int32_t scale) {
  kim_ByteImage image(64, 48);
  // At scale 2 this fills 8 by 8 pixels, the quarter of a window of 16 by 16.
  for (int32_t y = 0; y < 4 * scale; ++y) std::fill_n(&image(left, top + y), 4 * scale, 200);
  return image;
}

using Found = std::tuple<float, float, float, float, float>;  // corner, scale, pan and roll

std::vector<Found> faces(qde_Detector& detector, const kim_Image& image,
                         const kts_IntRect& region = {}) {
  qde_DetInfoArr out;
  const int32_t count = detector.detect(image, region, out);
  // Even an empty search yields an entry, so the size is at least 1. The loop below drops the
  // entry with activity -1, and rounding allows an exact comparison.
  EXPECT_TRUE(count == out.size() && count >= 1);
  std::vector<Found> found;
  for (const qde_DetInfo& face : out)
    if (face.act != -1)
      found.emplace_back(std::round(face.uls.x), std::round(face.uls.y), std::round(face.uls.z),
                         std::round(face.pan), std::round(face.roll));
  return found;
}

template <class Detector>
class GreyDetectors : public testing::Test {};
using BothDetectors = testing::Types<qlf_AdvancedDetector, qlf_ChannelDetector>;
TYPED_TEST_SUITE(GreyDetectors, BothDetectors);

TYPED_TEST(GreyDetectors, FindAPatternWhereItWasPut) {
  auto detector = model<TypeParam>();
  // In a corner of the picture, the square can only be that corner of a window.
  EXPECT_EQ(faces(detector, pictureWithSquare(0, 0, 1)), (std::vector<Found>{{0, 0, 1, 20, 0}}));
  // Starting the region at the square rules out windows further left or higher that contain it in
  // another corner. Its far end lies outside the picture and must be clipped.
  EXPECT_EQ(faces(detector, pictureWithSquare(20, 10, 1), {20, 10, 99, 99}),
            (std::vector<Found>{{20, 10, 1, 20, 0}}));
  EXPECT_EQ(faces(detector, pictureWithSquare(0, 0, 1), {-7, -5, 30, 30}),
            (std::vector<Found>{{0, 0, 1, 20, 0}}));
  auto bordered = model<TypeParam>(
      {{"border width = 0", "border width = 3"}, {"border height = 0", "border height = 1"}});
  EXPECT_EQ(faces(bordered, pictureWithSquare(0, 0, 1)), (std::vector<Found>{{0, 0, 1, 20, 0}}));
  EXPECT_EQ(faces(detector, kim_SegmLCByteImage(pictureWithSquare(0, 0, 1))),
            (std::vector<Found>{{0, 0, 1, 20, 0}}));
  // A distance of 8 stands for scale 2, so the windows of scale 1 are no longer searched.
  detector.setRange(8, 12);
  EXPECT_EQ(faces(detector, pictureWithSquare(0, 0, 2)), (std::vector<Found>{{0, 0, 2, 20, 0}}));

  // Elsewhere it is also the upper right quarter of a window that is mirrored, or turned.
  detector.setRange(4, 5);
  // The windows at x = 16 and x = 20 share half of their area, 32 of 64 pixels. The model's
  // threshold of 0.3 would merge them.
  detector.mergeParam.overlapThr = 0.6f;
  const kim_ByteImage image = pictureWithSquare(20, 10, 1);
  EXPECT_EQ(faces(detector, image), (std::vector<Found>{{16, 10, 1, -20, 0}, {20, 10, 1, 20, 0}}));
  // The limits may come in falling order. With a roll deviation of 10, the turned channels reach
  // from 90 down to 80 and qualify, while the upright ones end at 10. A turned pattern has its
  // square at the upper right, a mirrored and turned one at the lower right, hence the corners
  // (16, 10) and (16, 6).
  detector.setRollRange(85, 10);
  EXPECT_EQ(faces(detector, image), (std::vector<Found>{{16, 6, 1, -20, 90}, {16, 10, 1, 20, 90}}));
}

TYPED_TEST(GreyDetectors, FindNothingWhereNothingIs) {
  auto detector = model<TypeParam>(
      {{"border width = 0", "border width = 3"}, {"border softening = 0", "border softening = 1"}});
  // The sizes include an empty picture and ones smaller than the 8 by 8 window in one or both
  // directions.
  for (const auto& [width, height] : {std::pair(0, 0), {1, 1}, {9, 1}, {2, 40}, {9, 9}, {70, 50}})
    EXPECT_TRUE(faces(detector, kim_ByteImage(width, height)).empty());
  // One region lies to the right of the picture and one has its corners swapped. The last is so
  // large that its width does not fit into an int32_t.
  for (const kts_IntRect& region :
       {kts_IntRect(70, 0, 90, 40), {30, 30, 0, 0}, {INT32_MIN, 0, -1, INT32_MAX}})
    EXPECT_TRUE(faces(detector, pictureWithSquare(0, 0, 1), region).empty());
  detector.setRollRange(20, 40);  // no channel is turned like that
  EXPECT_TRUE(faces(detector, pictureWithSquare(0, 0, 1)).empty());
  detector.setRollRange(0, 40);
  EXPECT_EQ(faces(detector, pictureWithSquare(0, 0, 1)).size(), 1u);
}

TYPED_TEST(GreyDetectors, TradeHitsAndStagesForSensitivity) {
  auto detector = model<TypeParam>();
  detector.setSensitivity(-50);
  qde_DetInfoArr out;
  detector.detect(pictureWithSquare(20, 10, 1), {20, 10, 60, 40}, out);
  // When nothing is found, the entry marks the region's corner and not that of the picture.
  EXPECT_EQ(std::tuple(out.size(), out[0].act, out[0].uls.x, out[0].uls.y),
            std::tuple(1, -1, 20, 10));
  // With a huge sensitivity just the first stage counts, with a confidence of 100. At 0.5 both run
  // and give 100 + (500 - 100) = 500. NaN has to behave like an ordinary value here.
  for (const auto& [sensitivity, confidence] : {std::pair(1e30f, 100), {0.5f, 500}, {NAN, 500}}) {
    detector.setSensitivity(sensitivity);
    detector.detect(pictureWithSquare(0, 0, 1), out);
    EXPECT_FLOAT_EQ(out[0].act, std::tanh(0.00005f * float(confidence)));
  }
}

TYPED_TEST(GreyDetectors, PlaceTheReferenceGraphAndMapAngles) {
  auto detector = model<TypeParam>();
  readFrom("qlf_AngleMap 1.00 anchor list: 20 -> 60 end_of_list", detector.panMap);
  qde_DetInfoArr out;
  const kim_ByteImage image = pictureWithSquare(0, 0, 1);
  // The copy has to bring the angle map along, which turns the feature's pan of 20 into 60.
  TypeParam copy = detector;
  copy.detect(image, out);
  kgp_SpatialGraph graph, expected;
  float confidence = 0;
  EXPECT_TRUE(copy.graphOf(out[0], image, graph, &confidence));
  EXPECT_FLOAT_EQ(out[0].pan, 60);
  EXPECT_EQ(confidence, out[0].act);
  qde_placeRefGraph(detector.refGraph(3), 8, 8, out[0], expected);
  EXPECT_EQ(written(graph), written(expected));
}

TYPED_TEST(GreyDetectors, RefuseModelsThatCannotBeScanned) {
  // A scale step of 1 would not shrink the picture from one level to the next, a section of 7 rows
  // cannot hold a window of 8, and two reference nodes in one place have no distance to derive a
  // scale from.
  const char* damages[][2] = {
      {"scale step = 2", "scale step = 1"},
      {"trans dev = 0.5", "trans dev = 0.4"},
      {"border height = 0", "border height = 32"},
      {"border width = 0", "border width = -1"},
      {"section height = 0", "section height = 7"},
      {"(8, 8)", "(-8, 8)"},
      {"ref id 2 = 1", "ref id 2 = 5"},
      {"( 6, 2, 0 )", "( 2, 2, 0 )"},
  };
  const auto run = [](TypeParam detector) {
    detector.setRange(4, 100);
    faces(detector, pictureWithSquare(0, 0, 1));
  };
  // Reading and scanning both happen inside the check, so a model may be refused at either point.
  for (const auto& [from, to] : damages) EXPECT_FATAL(run(model<TypeParam>({{from, to}}))) << to;
}

TEST(ScanPyramid, LetsTheLargestWindowReachIntoTheBordersOnBothSides) {
  // The expected scale is the smaller of the two quotients of picture and window size. In the
  // second case the width gives 120 / 19 = 6.3 and the height 90 / 13 = 6.9, so the width decides.
  // In the last the borders would eat up the window, so half of it is used: 90 / 10 = 9 against
  // 120 / 12 = 10.
  const struct {
    const char* name;
    bool useBorder;
    int32_t borderWidth, borderHeight;
    float scale;
  } cases[] = {
      {"borders that do not count", false, 3, 4, 90.0f / (20 + 1)},
      {"the width sets the limit", true, 3, 4, 120.0f / (24 - 3 - 3 + 1)},
      {"the height sets the limit", true, 4, 2, 90.0f / (20 - 2 - 2 + 1)},
      {"half of the window stays in the picture", true, 10, 10, 90.0f / 10},
  };
  for (const auto& c : cases) {
    qlf_GreyScanParam param;
    param.patchSize.width = 24;
    param.patchSize.height = 20;
    param.useBorderInEffMaxScale = c.useBorder;
    param.borderWidth = c.borderWidth;
    param.borderHeight = c.borderHeight;
    qlf_ScanPyramid pyramid;
    pyramid.prepareImage(param, kim_ByteImage(120, 90), {0, 0, 120, 90}, 1);
    EXPECT_FLOAT_EQ(pyramid.effectiveMaxScale(), c.scale) << c.name;
  }
}

TEST(AdvancedDetector, LeavesOutExcludedRectangles) {
  auto detector = model<qlf_AdvancedDetector>();
  const kim_ByteImage image = pictureWithSquare(20, 10, 1);
  const kts_IntRect region(20, 10, 60, 40);
  // The window covers x from 20 to 27, so a rectangle from 29 on does not touch it. The next one
  // covers its last pixel, (27, 17), and that is enough to exclude it.
  detector.addObject(kts_IntRect(29, 10, 40, 20));
  EXPECT_EQ(faces(detector, image, region).size(), 1u);
  detector.addObject(kts_IntRect(27, 17, 40, 20));
  // Assigning a fresh model does not drop the excluded rectangles; clearObjects() does.
  detector = model<qlf_AdvancedDetector>();
  EXPECT_TRUE(faces(detector, image, region).empty());
  detector.clearObjects();
  EXPECT_EQ(faces(detector, image, region).size(), 1u);
  EXPECT_FATAL(detector.addObject(kts_FloatRect()));
}

TEST(AdvancedDetector, LetsItsLocalDetectorRefineTheLandmarks) {
  struct Shifter : qde_LocalDetector {
    float locateInGrey(const kim_ByteImage&, const kgp_SpatialGraph& start,
                       kgp_SpatialGraph& result) override {
      // Moves every node one pixel to the right and reports a confidence that no other step
      // produces, so the test can tell that it ran.
      result = start;
      result.translateAll({1, 0, 0});
      return 0.25f;
    }
  };
  auto detector = model<qlf_AdvancedDetector>();
  detector.localDetector.object = krt_new<Shifter>();
  kgp_SpatialGraph refined, shifted;
  float confidence = 0;
  detector.graphOf({{10, 20, 2}, 1, 0, 0, 0, 0, 1}, kim_SegmLCByteImage(kim_ByteImage(40, 40)),
                   refined, &confidence);
  // Without a picture the local detector is not asked, otherwise this graph would be shifted too.
  // Moving the face from 10 to 11 by hand must give the same graph.
  detector.graphOf({{11, 20, 2}, 1, 0, 0, 0, 0, 1}, shifted);
  EXPECT_EQ(written(refined), written(shifted));
  EXPECT_EQ(confidence, 0.25f);

  qde_DetInfoArr nothing;
  detector.detect(kim_ByteImage(2, 2), nothing);
  // A search without a result has no landmarks to refine, so the confidence stays -1 instead of
  // the 0.25 of the local detector.
  detector.graphOf(nothing[0], kim_ByteImage(2, 2), refined, &confidence);
  EXPECT_EQ(confidence, -1);
}

TEST(AdvancedDetector, NeedsAMainFeature) {
  auto detector = model<qlf_AdvancedDetector>();
  detector.mainChannels.featureList.clear();
  EXPECT_FATAL(faces(detector, pictureWithSquare(0, 0, 1)));
}

TEST(AdvancedDetector, ReadsOldVersions) {
  // Version 1.00 has a single sensitivity, which must arrive as the external one.
  const auto detector = model<qlf_AdvancedDetector>(
      {{"1.02", "1.00"},
       {"internal sensitivity = 0 external sensitivity = 0", "sensitivity = 4"},
       {"local detector = NULL", ""}});
  EXPECT_NE(written(detector).find("\nexternal sensitivity =        4\n"), std::string::npos);
}

TEST(ChannelDetector, ReadsOldVersionsAndWritesTablesAsLists) {
  // The older version lacks both removed fields. Its outlier center deviation of 0.01 is read as
  // 0.005, and the roll refinement counts as switched on.
  const auto old = model<qlf_ChannelDetector>(
      {{"1.03", "1.01"}, {"section height = 0", ""}, {"roll refinement = false", ""}});
  EXPECT_EQ(old.mergeParam.outlierCenterDev, 0.005f);
  EXPECT_TRUE(old.rollRefinement);
  const std::string text = written(old);
  EXPECT_NE(text.find("tilt =      9"), std::string::npos);
  qlf_ChannelDetector again;
  expectForm(text, again);
}

TEST(ChannelDetector, OpensOnlyTheMainChannelOfTheSameIndex) {
  // Two channels claim one pose. The square would pass the second main channel, but it passes only
  // the first pre channel.
  auto detector = model<qlf_ChannelDetector>(
      {{"specs tilt = 9;", "mirrorhor;"},
       {R"("refe rence ;", "mirrorhor;")", R"("mirrorhor; specs pan = 0;", "specs pan = 0;")"}});
  EXPECT_TRUE(faces(detector, pictureWithSquare(0, 0, 1)).empty());
}

TEST(ChannelDetector, KeepsAPreChannelWhoseMainChannelMeetsTheRollRange) {
  // The change meets the pre feature, the first in the text. Its roll then ends at 5, below the
  // range, but the main feature reaches 10 and overlaps it. The turned channels start at 80, just
  // above 79.
  auto detector = model<qlf_ChannelDetector>({{"roll dev =  10", "roll dev = 5"}});
  detector.setRollRange(7, 79);
  EXPECT_EQ(faces(detector, pictureWithSquare(0, 0, 1)), (std::vector<Found>{{0, 0, 1, 20, 0}}));
}

TEST(ChannelDetector, ChecksItsTables) {
  const auto run = [](Changes changes) {
    auto detector = model<qlf_ChannelDetector>(changes);
    return faces(detector, pictureWithSquare(0, 0, 1)).size();
  };
  // A command counts from its semicolon on, so words without one are ignored, while the next line
  // refuses the same word once it is ended.
  EXPECT_EQ(run({{"refe rence ;", "nonsense without an end"}}), 1u);
  EXPECT_FATAL(run({{"refe rence ;", "nonsense;"}}));
  EXPECT_FATAL(run({{"\"corner\":", "\"edge\":"}}));
  EXPECT_FATAL(run({{R"("refe rence ;", "mirrorhor;", "roll 90;" "mirrorhor; roll 90;")", ""}}));
  EXPECT_FATAL(run({{"\"corner\" = (", "\"corner\" = (" + cornerFeature}}));
  EXPECT_FATAL(run({{"\"corner\" = (", "\"corner\" = (NULL "}}));
}

qlf_AdvancedDetector shippedDetector() {
  const std::string text = readFile(modelPath("find_faces.txt"));
  qlf_AdvancedDetector detector;
  // Skips whatever precedes the detector in the model file.
  readFrom(text.substr(text.find("qlf_AdvancedDetector")), detector);
  return detector;
}

TEST(AdvancedDetector, FindsTheFacesOfThePhotographs) {
  qlf_AdvancedDetector detector = shippedDetector();
  for (const std::string name :
       {"astronaut.pgm", "group.pgm", "group_changed.pgm", "officer.pgm", "bricks.pgm"}) {
    SCOPED_TRACE(name);
    qde_DetInfoArr out;
    detector.detect(greyPhotograph(name), out);
    const kbs_IntArr order = out.sortByAct(kbs_DESCENDING);
    int32_t count = 0;
    for (const KnownFace& known : knownFaces) {
      if (known.picture != name) continue;
      ASSERT_LT(count, out.size());
      // The known faces are matched by rank, so those of one picture must be listed by falling
      // confidence.
      const qde_DetInfo& face = out[order[count++]];
      EXPECT_NEAR(face.uls.x, known.corner.x, 0.06);
      EXPECT_NEAR(face.uls.y, known.corner.y, 0.06);
      EXPECT_NEAR(24 * face.uls.z, known.side, 0.06);
      // Maps an activity between -1 and 1 to a confidence between 0 and 1: 0.9 becomes 0.95.
      EXPECT_NEAR(0.5 + 0.5 * face.act, known.confidence, 0.0001);
    }
    // Detections with a positive activity beyond the known ones count as errors; weaker ones are
    // tolerated.
    EXPECT_EQ(std::count_if(out.begin(), out.end(), [](auto& face) { return face.act > 0; }),
              count);
  }
}

TEST(RollRefiner, FindsTheAngleOfAnEdge) {
  auto feature =
      model<qlf_AdvancedDetector>().mainChannels.featureList.elementAs<qlf_CompactRectFeature>(0);
  feature.poseSpecs.rollDev = 40;
  qlf_CompactRectData& brightAbove = feature.records[1];
  brightAbove.set(8, 8, 0, 0, 8, 4, 3);
  brightAbove.setArgScale(1, -0.5f);
  // The activity grows with the response, so the refiner is led to the angle at which the contrast
  // between the upper and lower half is strongest.
  std::iota(brightAbove.actArr.begin(), brightAbove.actArr.end(), 0);

  const qde_DetInfo face({10, 20, 2}, 1, 0, 0, 170, 0, 1);
  qlf_PatchSize size;
  size.width = size.height = 8;
  for (const float degrees : {-32.0f, 0.0f, 16.0f}) {
    // The edge passes through (17, 27), next to the middle of the 16 pixel window at (10, 20). The
    // pixels above it are bright, and the angles lie within the roll deviation of 40.
    const float slope = std::tan(degrees * std::numbers::pi_v<float> / 180);
    kim_ByteImage image(40, 50);
    for (int32_t y = 0; y < 50; ++y)
      for (int32_t x = 0; x < 40; ++x)
        image(x, y) = uint8_t(100 + 100 * std::tanh(slope * float(x - 17) - float(y - 27)));
    EXPECT_EQ(qlf_RollRefiner().refinedRoll(image, face, feature, size), 170 + degrees);
  }
  // The patch size no longer matches the feature, so the roll must come back unchanged.
  size.height = 7;
  EXPECT_EQ(qlf_RollRefiner().refinedRoll(kim_ByteImage(40, 50), face, feature, size), 170);
}

TYPED_TEST(GreyDetectors, RefineTheRollOnlyOfAFace) {
  auto detector = model<TypeParam>({{"roll refinement = false", "roll refinement = true"}});
  detector.setSensitivity(1);  // The first stage answers alike at all angles, so the first wins.
  qde_DetInfoArr out;
  detector.detect(pictureWithSquare(20, 10, 1), {20, 10, 60, 40}, out);
  EXPECT_EQ(out[0].roll, -8);
  // Nothing is found now, and the placeholder entry must keep its roll of 0.
  detector.setSensitivity(-50);
  detector.detect(pictureWithSquare(20, 10, 1), {20, 10, 60, 40}, out);
  EXPECT_EQ(out[0].roll, 0);
}

}  // namespace
