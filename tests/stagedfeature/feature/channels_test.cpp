/*
 * Features made of empty stages exercise the parts that combine and choose channels: pose ranges,
 * angle maps, sequences, channel arrays, text instructions and node pairs. As such a stage has no
 * activity, its threshold alone settles the verdict, and the expected stage counts follow by
 * addition. An array has to be prepared for a roll range before it holds channels, and the hits of
 * one array can then select channels in another. Some cases run a grey class and its colour twin
 * side by side.
 */
#include "stagedfeature/angle_map.h"
#include "stagedfeature/colour_patch.h"
#include "stagedfeature/feature/channel_arr.h"
#include "stagedfeature/feature/channel_instruction.h"
#include "stagedfeature/feature/node_pairing.h"
#include "stagedfeature/feature/patch_size.h"
#include "stagedfeature/feature/sequence.h"
#include "stagedfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/model_text.h"
#include "support/stream_forms.h"

namespace {

// Stages without records: the activity stays 0, so the thresholds alone decide.
template <class Feature = qlf_CompactRectFeature>
Feature emptyStages(int32_t count, int32_t rejectingStage = -1) {
  Feature feature;
  feature.width = feature.height = 8;
  feature.poseSpecs.rollDev = 15;
  for (int32_t i = 0; i < count; ++i) {
    feature.stageSizeArr.append(0);
    // An activity of 0 falls short of 1 and passes -1, so the stage at index rejectingStage is the
    // one that rejects.
    feature.rejThrArr.append(i == rejectingStage ? 1 : -1);
  }
  feature.activateAllStages();
  return feature;
}

class Channels : public testing::Test {
 protected:
  Channels() {
    std::mt19937 random(1);
    image = noisePicture(8, 8, random);
    // The picture and both integral arrays are members, so they last as long as the patch that is
    // bound to them.
    patch.bindImage(image, lin, sqr);
  }

  kim_ByteImage image;
  kbs_IntArr lin, sqr;
  qlf_Patch patch;
};

TEST(Specs, MeasureTheirOverlapWithARollRange) {
  // Columns are roll, start, width and overlap. With a deviation of 15, roll 0 covers -15 to 15:
  // the range from 10 to 40 shares 5 degrees with it, and the range from 20 to 30 misses it by 5,
  // hence -5. Full turns don't count, so 350 acts as -10.
  const float cases[][4] = {{0, -10, 5, 5},     {0, 10, 30, 5},     {0, 350, 5, 5},
                            {0, 20, 10, -5},    {170, -180, 10, 5}, {0, 360 * 0x1p40f, 5, 5},
                            {0, -200, 400, 30}, {-90, 0, 360, 30},  {0, -200, 359, 30},
                            {-170, 170, 10, 5}, {180, -160, 9, -5}};
  for (const auto& [roll, start, width, overlap] : cases) {
    qcf_Specs specs;
    specs.roll = roll;
    specs.rollDev = 15;
    EXPECT_EQ(specs.rollOverlap(start, width), overlap) << start;
  }
  EXPECT_FATAL(qlf_Specs().rollOverlap(INFINITY, 1));
}

TEST(Specs, TolerateRollsAroundTheCircle) {
  qlf_Specs specs;
  specs.rollDev = 20;
  for (const float roll : {0.0f, 90.0f, 180.0f, -180.0f}) {
    specs.roll = roll;
    // The limit itself still matches: -340 is the same as 20, and 345 the same as -15.
    for (const float offset : {-340.0f, -20.0f, 15.0f, 20.0f, 345.0f})
      EXPECT_TRUE(specs.matches(0, 0, roll + offset, 0)) << roll << " and " << offset;
    for (const float offset : {-335.0f, -25.0f, 25.0f, 180.0f})
      EXPECT_FALSE(specs.matches(0, 0, roll + offset, 0)) << roll << " and " << offset;
  }
}

TEST(ShortForms, AreReadAndWrittenInFull) {
  qcf_PatchSize size;
  readFrom("(24, 20)", size);
  EXPECT_EQ(written(size), "qcf_PatchSize 1.00\nwidth =  24\nheight = 20\n");
  qcf_Specs specs;
  std::string text = written(specs);
  // The colour format may be given by name but is written as a number, so qcf_YUV0 comes back as
  // 1.
  readFrom(replaced(text, "1000", "qcf_YUV0"), specs);
  EXPECT_TRUE(written(specs).ends_with("scale dev = 0\ncolor format = 1\n"));
}

TEST(Opinion, ScoresStagesBeforeConfidence) {
  qlf_Opinion opinion;
  opinion.stage = 3;
  opinion.stages = 10;
  opinion.confidence = 1000;
  // Three stages plus the logistic function of 1000 / 1000, which is 0.73106. That fraction stays
  // below 1, so no confidence can outweigh a further stage.
  EXPECT_NEAR(opinion.score(), 3.73106, 1e-5);
  opinion.status = qsf_Verdict::accepted;
  // Once accepted, the opinion counts all 10 stages instead of the 3 in stage.
  EXPECT_NEAR(opinion.score(), 10.73106, 1e-5);
}

TEST(AngleMap, InterpolatesBetweenAnchors) {
  qlf_AngleMap map;
  // Without anchors an angle maps to itself.
  EXPECT_EQ(map.map(-33), -33);
  readFrom("qlf_AngleMap 1.00 anchor list: 30 -> 20 60 -> 55 end_of_list", map);
  // Zero maps to zero and negative angles mirror positive ones: 15 gives 15 * 20 / 30 = 10, and
  // -45 gives -(20 + 15 * 35 / 30) = -37.5. Beyond the last anchor the last slope goes on, so 120
  // gives 55 + 60 * 35 / 30 = 125.
  for (const auto& [from, to] : {std::pair(15.f, 10.f), {-45, -37.5}, {75, 72.5}, {120, 125}})
    EXPECT_FLOAT_EQ(map.map(from), to);
  readFrom("qlf_AngleMap 1.00 anchor list: 90 -> 80 end_of_list", map);
  // With a single anchor the value is held beyond it instead of growing further.
  EXPECT_EQ(map.map(-100), -80);
  // Leaves a source angle without a target, which reading has to refuse.
  map.dstArr.clear();
  EXPECT_FATAL(readFrom(written(map), map));
}

TEST(AngleMap, TwinsDifferInTheLastBit) {
  qcf_AngleMap colour;
  qlf_AngleMap grey;
  readFrom("qcf_AngleMap 1.00 anchor list: 30 -> 20 60 -> 55 end_of_list", colour);
  readFrom("qlf_AngleMap 1.00 anchor list: 30 -> 20 60 -> 55 end_of_list", grey);
  // Both compute 20 + 11 * 35 / 30, yet the results are neighbouring floats. The exact comparison
  // pins this down, so sharing one formula between the classes would change one of them.
  EXPECT_EQ(colour.map(41), 32.8333359f);
  EXPECT_EQ(grey.map(41), 32.8333321f);
}

TEST_F(Channels, ASequenceActsAsOneCascade) {
  qlf_Sequence sequence;
  // An empty sequence rejects and has no stage that could be activated.
  EXPECT_EQ(sequence.evaluate(patch), qsf_Verdict::rejected);
  EXPECT_FATAL(sequence.setActiveStages(1));
  // Together 5 + 7 + 9 = 21 stages, with the rejection at index 4 of the second element, which is
  // index 5 + 4 = 9 overall.
  for (const auto& element : {emptyStages(5), emptyStages(7, 4), emptyStages(9)})
    sequence.arr.appendEmpty().setClone(element);
  qcf_Sequence colour;
  for (const auto& [count, rejectingStage] : {std::pair(5, -1), {7, 4}, {9, -1}})
    colour.arr.appendEmpty().setClone(emptyStages<qcf_RectFeature>(count, rejectingStage));
  const ColourPatch colourPatch({image, image, image, image});
  const struct {
    int32_t asked, activeSize, activeStages, status;
    uint32_t stage, stages;
  } cases[] = {
      {8, 2, 8, 0, 8, 8}, {5, 1, 5, 0, 5, 5}, {12, 2, 12, -1, 9, 12}, {30, 3, 21, -1, 9, 12}};
  for (const auto& c : cases) {
    sequence.setActiveStages(c.asked);
    qlf_Opinion opinion;
    sequence.evaluate(patch, opinion);
    EXPECT_EQ(std::tuple(sequence.activeSize, sequence.activeStages(), opinion.status,
                         opinion.stage, opinion.stages),
              std::tie(c.activeSize, c.activeStages, c.status, c.stage, c.stages));
    EXPECT_EQ(opinion.confidence, float(c.stage));
    EXPECT_EQ(sequence.evaluate(patch, 0.1f), c.status);

    colour.setActiveStages(c.asked);
    qcf_Opinion twin;
    EXPECT_EQ(colour.evaluate(colourPatch, twin), c.status);
    EXPECT_EQ(std::tuple(twin.stage, twin.stages, twin.confidence),
              std::tuple(c.stage, c.stages, float(c.stage)));
    EXPECT_EQ(colour.evaluate(colourPatch), c.status);
    EXPECT_EQ(colour.evaluate(colourPatch, 0.1f), c.status);
  }
  EXPECT_FATAL(sequence.setActiveStages(0));
  // A colour feature can be put into a grey sequence, but evaluation refuses it.
  sequence.arr[1].setClone(qcf_RectFeature());
  EXPECT_FATAL(sequence.evaluate(patch));
}

TEST_F(Channels, AnArrayTurnsAndMirrorsItsFeaturesForARollRange) {
  using Poses = std::vector<std::pair<float, float>>;  // pan and roll
  const struct {
    float pan, rollStart, rollWidth;
    Poses poses;
  } cases[] = {
      {0, -180, 360, {{0, 0}, {0, 90}, {0, 180}, {0, -90}}},
      {0, -20, 40, {{0, 0}}},
      {0, 15, 10, {}},
      {0, -15.5f, 0, {{0, 0}}},
      {30, 0, 90, {{30, 0}, {30, 90}, {-30, 0}, {-30, 90}}},
  };
  for (const auto& c : cases) {
    qlf_CompactRectFeature feature = emptyStages(3);
    feature.poseSpecs.pan = c.pan;
    qlf_ChannelArr array;
    array.featureList.appendEmpty().setClone(feature);
    array.prepare(c.rollStart, c.rollWidth, 8, 8);
    // Takes off more stages than the feature's 3, yet one stays active.
    array.clipStages(5);
    Poses poses;
    for (int32_t i = 0; i < array.channels().size(); ++i) {
      poses.emplace_back(array.channels()[i].specs().pan, array.channels()[i].specs().roll);
      EXPECT_EQ(array.channels()[i].activeStages(), 1);
    }
    EXPECT_EQ(poses, c.poses);
    // A copy takes over no prepared channels, so it needs its own call of prepare.
    EXPECT_EQ(qlf_ChannelArr(array).channels().size(), 0);
  }
}

TEST_F(Channels, HitsOfOneArrayOpenChannelsOfAnother) {
  struct : qsf_HitSink<qlf_GreyFamily> {
    void addHit(const qlf_Patch&, const qlf_Opinion&, const qlf_Specs&, int32_t index) override {
      told.push_back(index);
    }
    std::vector<int32_t> told;
  } sink;
  qlf_ChannelArr pre, main;
  for (const float tilt : {0.0f, 10.0f, 20.0f}) {
    qlf_CompactRectFeature feature = emptyStages(1, tilt == 10 ? 0 : -1);
    feature.poseSpecs.tilt = tilt;
    pre.featureList.appendEmpty().setClone(feature);
    // The main channels get tilts of 20.05 and 10.05, close to the third and second pre channel.
    // The small difference shows that a match needn't be exact.
    feature.poseSpecs.tilt = 20.05f - tilt;
    if (tilt != 20) main.featureList.appendEmpty().setClone(feature);
  }
  pre.prepare(0, 0, 8, 8);
  main.prepare(0, 0, 8, 8);
  // The pre channels with tilts 0 and 20 pass, the one with 10 rejects.
  EXPECT_EQ(pre.evaluateGated(patch, 0), 2);
  // The variance must exceed the given limit, so a patch measured against its own variance opens
  // nothing.
  EXPECT_EQ(pre.evaluateGated(patch, patch.variance(1.0f / 64)), 0);
  main.selectMatching(pre);
  main.evaluateHits(patch, sink);
  main.evaluateAll(patch, sink);
  // The first 0 comes from evaluateHits, as main channel 1 matches a pre channel without a hit.
  // Then evaluateAll tells 0 and 1, although channel 1 rejects.
  EXPECT_EQ(sink.told, (std::vector{0, 0, 1}));

  main.featureList[1].as<qlf_CompactRectFeature>().height = 9;
  EXPECT_FATAL(main.prepare(0, 0, 8, 8));
  main.featureList.appendEmpty();
  EXPECT_FATAL(readFrom(written(main), main));
}

TEST(ChannelInstruction, ChangesAFeatureItemByItem) {
  // Items run from left to right: turning by 90 and then mirroring gives -90, while mirroring
  // first leaves 90. A pan of 22.7 loses its fraction, and a vertical mirror turns roll 30 into
  // 180 - 30 = 150.
  const struct {
    const char* text;
    float tilt, pan, roll;
    int32_t activeStages;
  } cases[] = {
      {"", 0, 0, 0, 7},
      {" roll\t+90.0 ; mirror hor;", 0, 0, -90, 7},
      {"mirrorhor;roll90;", 0, 0, 90, 7},
      {"specs pan = 22.7; specs tilt = -3; specs roll = 30; mirrorver;", -3, -22, 150, 7},
      {"active stages = all;", 0, 0, 0, 12},
      {"active stages = 5;", 0, 0, 0, 5},
      {"clip stages = 2;", 0, 0, 0, 10},
      {"active stages = many;", 0, 0, 0, 0},
  };
  qlf_CompactRectFeature trained = emptyStages(12);
  // With 7 of 12 stages active the cases can tell a count from the current number apart from one
  // based on the total: clipping 2 leaves 12 - 2 = 10.
  trained.setActiveStages(7);
  for (const auto& c : cases) {
    qlf_CompactRectFeature feature = trained;
    qlf_applyChannelInstruction(feature, c.text);
    const qlf_Specs& specs = feature.specs();
    EXPECT_EQ(std::tie(specs.tilt, specs.pan, specs.roll, feature.activeStageCount),
              std::tie(c.tilt, c.pan, c.roll, c.activeStages))
        << c.text;
  }
  // An item needs its closing semicolon and mustn't be empty, although a wholly empty text is
  // accepted above.
  for (const char* text : {"mirrorhor", " ", "mirrorhor;;", "mirror;", "roll 30;"})
    EXPECT_FATAL(qlf_applyChannelInstruction(trained, text)) << text;
}

TEST(NodePairing, PairsLeftWithRight) {
  kbs_IntAssoc ids;
  for (const auto& [name, id] : {std::pair("LeftEye", 3),
                                 {"RightEye", 4},
                                 {"Nose", 7},
                                 {"LeftEar", 8},
                                 {"LeftOfRight", 10},
                                 {"RightOfLeft", 11}})
    ids.add(name, id);
  const kbs_IntArr pairs = qlf_pairLeftRightNodes(ids);
  // Swapping the words left and right in a name must give another known name. LeftEar has no
  // partner and drops out, and LeftOfRight meets RightOfLeft.
  EXPECT_EQ(std::vector(pairs.begin(), pairs.end()), (std::vector{3, 4, 10, 11}));
  // Node 3 would now be paired with both 4 and 5.
  ids.add("LeftPupil", 3);
  ids.add("RightPupil", 5);
  EXPECT_FATAL(qlf_pairLeftRightNodes(ids));
}

}  // namespace
