/*
 * Checks rectangle records, the grey and colour features built from them, and the patch that they
 * read. Records are compared with a plain sum over weighted pixels, and features with verdicts
 * that follow from the thresholds in the corner model. The colour feature is made from the same
 * model text as the grey one and must reach the same verdicts. Geometric changes are tested by
 * moving the pixels of a random picture along with the feature and demanding an identical
 * activity. Broken models have to fail while they are being read.
 */
#include "stagedfeature/colour_patch.h"
#include "stagedfeature/rect_models.h"
#include "support/expect_fatal.h"
#include "support/model_text.h"
#include "support/stream_forms.h"
#include "tensor/rect.h"

namespace {

struct BoundPatch : qlf_Patch {
  // The image is not copied, so it must outlive the patch. The tables are members and already
  // constructed when the body fills them.
  explicit BoundPatch(const kim_ByteImage& image) { bindImage(image, lin, sqr); }
  kbs_IntArr lin, sqr;
};

kim_ByteImage brightCorner(uint8_t level = 200) {
  kim_ByteImage image(8, 8);
  // Lights the upper left 4 by 4 pixels, a quarter of the picture. At level 200 the mean is 50 and
  // the variance 10000 - 2500 = 7500; at level 20 it is 100 - 25 = 75, below the model's minimum
  // of 100.
  for (int32_t i = 0; i < 16; ++i) image(i % 4, i / 4) = level;
  return image;
}

qlf_CompactRectFeature readCornerFeature(const std::string& from = "", const std::string& to = "") {
  qlf_CompactRectFeature feature;
  readFrom(replaced(cornerFeature, from, to), feature);
  return feature;
}

// The same feature, with both records in channel 2.
qcf_RectFeature readColourCornerFeature() {
  std::string text = replaced(cornerFeature, "qlf_CompactRectFeature", "qcf_RectFeature");
  text = replaced(text, "qlf_Specs", "qcf_Specs");
  text = replaced(text, "scale dev = -1", "scale dev = -1 color format = qcf_YUV0");
  // One record is rewritten in each round. The new wording no longer contains the old one, so the
  // second round meets the second record.
  for (int32_t i = 0; i < 2; ++i) text = replaced(text, "type = 11", "shape = 11 color = 2");
  qcf_RectFeature feature;
  readFrom(text, feature);
  return feature;
}

TEST(RectRecord, RespondsWithTheWeightedCellsOfItsChannel) {
  std::mt19937 random(1);
  constexpr int32_t side = 12, intWidth = 4 * (side + 1);
  const kim_ByteImage pixels = noisePicture(4 * side, side, random);
  std::vector<uint32_t> sums(intWidth * (side + 1));
  for (int32_t y = 0; y < side; ++y) {
    for (int32_t i = 0; i < 4 * side; ++i) {
      // The four channels are interleaved, so the left neighbour in the same channel is 4 entries
      // back. The first row and the first four entries of each row stay zero, which spares the
      // borders a special case.
      uint32_t* above = &sums[size_t(y * intWidth + i)];
      above[intWidth + 4] = pixels(i, y) + above[intWidth] + above[4] - above[0];
    }
  }
  for (int32_t type = 0; type < 4 * qsf_RECT_SHAPE_COUNT; ++type) {
    const auto record = randomRecord<qcf_RectData>(random, type, side, side);
    int32_t expected = 0;
    // The sum runs to the edges of the picture, so weight() has to answer 0 for the cells beyond
    // the shape. All numbers are integers, and the results must agree exactly.
    for (int32_t y = record.y; y < side; ++y)
      for (int32_t x = record.x; x < side; ++x)
        expected +=
            pixels(4 * x + type % 4, y) *
            qsf_rectShapes[type / 4].weight((x - record.x) / record.w, (y - record.y) / record.h);
    EXPECT_EQ(record.response(sums.data(), intWidth), expected) << type;
  }
}

TEST(RectRecord, IsSetUpFromShapeAndScale) {
  qcf_RectData record;
  // The type packs shape 6 and channel 3 as 4 * 6 + 3 = 27. From x = 1, three columns of 2 pixels
  // end at 7, so the record fits a patch 7 wide but not one 6 wide.
  EXPECT_TRUE(record.set(7, 6, 1, 0, 2, 2, 4 * 6 + 3));
  EXPECT_EQ(record.argWeight, 455);
  EXPECT_FALSE(record.fits(6, 6));
  // Type 76 would be shape 19, which the models below may not use either. The next call fails
  // because its cells have no width.
  EXPECT_FALSE(record.set(9, 9, 0, 0, 1, 1, 76));
  EXPECT_FALSE(record.set(9, 9, 0, 0, 0, 1, 0));
  // The weight is capped at 65535, and the offset is stored as -0.5 * 2^24 = -8388608.
  record.setArgScale(1000, -0.5f);
  record.actArr[15] = -2;
  record.actShift = 35;
  // The response reaches the last bin, and a shift of 35 works like 35 - 32 = 3: -2 * 8 = -16.
  EXPECT_EQ(record.contribution(64, 64), -16);
  EXPECT_EQ(written(record),
            "x = 1 y = 0 w = 2 h = 2 shape = 6 color = 3\n"
            "arg offset = -8388608 arg weight = 65535\n"
            "act arr = (0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,-2)\nact shift = 35\n");
  EXPECT_EQ(written(record, ksm_BINARY),
            std::string("\1\0\2\2\33\0\0\x80\xFF\xFF\xFF", 11) + std::string(15, '\0') + "\xFE\43");
  record.setArgScale(-1, 0);
  EXPECT_EQ(record.argWeight, 0);
  // Shape 64 would be packed as 4 * 64 = 256, which is 0 in a byte, so it has to be refused before
  // packing.
  EXPECT_FATAL(
      readFrom("x = 0 y = 0 w = 1 h = 1 shape = 64 color = 0 arg offset = 0 arg weight = 0 "
               "act arr = (0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0) act shift = 0",
               record));
}

TEST(RectFeature, KeepsItsStreamForm) {
  qlf_CompactRectFeature feature;
  expectForm(cornerFeature, feature);
}

TEST(RectFeature, AddsItsVerdictToTheOpinion) {
  // The stages add 100 and 400 against thresholds of 0 and 100. From 1, the activity becomes 101
  // and 501, and the confidence 1 + 101 = 102 and then 102 + 401 = 503. In the flipped picture the
  // second stage adds -400 instead, which gives -299 and rejects.
  const struct {
    const char* name;
    kim_ByteImage image;
    int32_t activeStages, status;
    float activity, confidence;
    uint32_t stage, stages;
  } cases[] = {
      {"passes", brightCorner(), 2, 0, 501, 503, 12, 22},
      {"clipped", brightCorner(), 1, 0, 101, 102, 11, 21},
      {"no stage", brightCorner(), 0, 0, 1, 1, 10, 20},
      {"negative count", brightCorner(), -1, -1, 1, 1, 10, 19},
      {"too little contrast", brightCorner(20), 2, -1, 1, 1, 10, 20},
      {"rejected at stage 1",
       [] {
         auto image = brightCorner();
         image.flip();
         return image;
       }(),
       2, -1, -299, 102, 11, 22},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    qlf_CompactRectFeature feature = readCornerFeature();
    feature.setActiveStages(c.activeStages);
    qlf_Opinion opinion;
    opinion.activity = opinion.confidence = 1;
    opinion.stage = 10;
    opinion.stages = 20;
    EXPECT_EQ(feature.evaluate(BoundPatch(c.image), opinion), c.status);
    EXPECT_EQ(std::tie(opinion.status, opinion.activity, opinion.confidence, opinion.stage,
                       opinion.stages),
              std::tie(c.status, c.activity, c.confidence, c.stage, c.stages));
    EXPECT_EQ(feature.evaluate(BoundPatch(c.image)), c.activeStages < 0 ? 0 : c.status);

    // The colour twin takes the contrast from channel 0, and the pattern from its own channel.
    qcf_RectFeature colour = readColourCornerFeature();
    colour.setActiveStages(c.activeStages);
    kim_ByteImage mirrored = c.image;
    mirrored.mirror();
    const kim_ByteImage flat(8, 8);
    // The mirrored picture has the same variance but the wrong pattern, so the twin agrees only if
    // it takes contrast and pattern from different channels.
    const ColourPatch patch({mirrored, flat, c.image, flat});
    qcf_Opinion twin;
    twin.activity = twin.confidence = 1;
    twin.stage = 10;
    twin.stages = 20;
    EXPECT_EQ(colour.evaluate(patch, twin), c.status);
    EXPECT_EQ(std::tie(twin.status, twin.activity, twin.confidence, twin.stage, twin.stages),
              std::tie(c.status, c.activity, c.confidence, c.stage, c.stages));
    EXPECT_EQ(colour.evaluate(patch), c.activeStages < 0 ? 0 : c.status);
    // Without contrast in channel 0 the patch is rejected, even with the right pattern in channel
    // 2 and whatever the number of active stages.
    EXPECT_EQ(colour.evaluate(ColourPatch({flat, flat, c.image, flat})), qsf_Verdict::rejected);
  }
}

TEST(RectFeature, JudgesAFlatPatchByTheOffsetsAlone) {
  const auto feature = readCornerFeature("min variance =   100", "min variance = 0");
  EXPECT_EQ(feature.activity(BoundPatch(brightCorner(0))), -300);
  EXPECT_EQ(feature.evaluate(BoundPatch(brightCorner()), INFINITY), qsf_Verdict::rejected);
}

TEST(RectFeature, JudgesATransformedPatchAsBefore) {
  using Place = std::pair<int32_t, int32_t>;
  constexpr int32_t w = 12, h = 9;
  // Each move says where pixel (x, y) goes. With w = 12 and h = 9, a turn by 90 sends (0, 0) to
  // (8, 0). The roll comes back within half a turn, so 270 is reported as -90.
  const struct {
    void (qlf_Feature::*change)(float);
    float argument, roll;
    Place (*move)(int32_t, int32_t);
  } cases[] = {
      {&qlf_Feature::rotate, 90, 90, [](int32_t x, int32_t y) { return Place(h - 1 - y, x); }},
      {&qlf_Feature::rotate, 270, -90, [](int32_t x, int32_t y) { return Place(y, w - 1 - x); }},
      {&qlf_Feature::rotate, -180, 180,
       [](int32_t x, int32_t y) { return Place(w - 1 - x, h - 1 - y); }},
      {&qlf_Feature::mirror, 0, 0, [](int32_t x, int32_t y) { return Place(w - 1 - x, y); }},
      {&qlf_Feature::mirror, 90, -180, [](int32_t x, int32_t y) { return Place(x, h - 1 - y); }},
  };
  std::mt19937 random(2);
  for (int32_t round = 0; round < 20; ++round) {
    const kim_ByteImage image = noisePicture(w, h, random);
    const qlf_CompactRectFeature plain = randomCascade(random, w, h);
    for (const auto& c : cases) {
      qlf_CompactRectFeature feature = plain;
      (feature.*c.change)(c.argument);
      feature.validate();
      // The size is taken from the changed feature, because a quarter turn swaps width and height.
      kim_ByteImage moved(feature.patchWidth(), feature.patchHeight());
      for (int32_t i = 0; i < w * h; ++i) std::apply(moved, c.move(i % w, i / w)) = image.data()[i];
      EXPECT_EQ(feature.activity(BoundPatch(moved)), plain.activity(BoundPatch(image)))
          << c.argument;
      EXPECT_EQ(feature.specs().roll, c.roll);
    }
  }
  EXPECT_FATAL(readCornerFeature().rotate(45));
  EXPECT_FATAL(readCornerFeature().mirror(180));
}

TEST(RectFeature, RefusesAModelThatWouldReadOutside) {
  // Some damages pass a careless check: 267 is 256 + 11 and would look like 11 in a byte, and
  // stage sizes 3 and -1 still add up to the two records.
  const char* damages[][2] = {
      {"x = 0", "x = 1"},
      {"type = 11", "type = 19"},
      {"type = 11", "type = 267"},
      {"( 1, 1 )", "( 3, -1 )"},
      {"( 1, 1 )", "( 1, 30000 )"},
      {"size = 2 ( 0, 100 )", "size = 1 ( 0 )"},
      {"active stages = 2", "active stages = 3"},
  };
  for (const auto& [from, to] : damages) EXPECT_FATAL(readCornerFeature(from, to)) << to;
}

TEST(Patch, MovesOnlyWithinItsImage) {
  std::mt19937 random(3);
  const kim_ByteImage image = noisePicture(40, 30, random);
  BoundPatch patch(image);
  patch.width = patch.height = 24;
  // 16 + 24 = 40 and 6 + 24 = 30, so the patch now touches the right and lower edges. Each further
  // step would leave the image, and INT32_MAX would overflow a plain addition.
  EXPECT_TRUE(patch.move(16, 6));
  for (const auto& [dx, dy] : {std::pair(1, 0), {0, 1}, {-17, 0}, {0, -7}, {INT32_MAX, 0}})
    EXPECT_FALSE(patch.move(dx, dy));
  kim_ByteImage section;
  section.assignSection(image, {16, 6, 40, 30});
  // The refused moves must have left the patch where it was, so it still agrees with the section
  // cut out at (16, 6).
  EXPECT_EQ(patch.variance(1.0f / 576), BoundPatch(section).variance(1.0f / 576));
  EXPECT_EQ(patch.pixelCorner, &image(16, 6));
  // A stream carries no image, so reading must clear the pointers rather than keep those of the
  // former binding.
  readFrom(written(patch), patch);
  EXPECT_FALSE(patch.pixelCorner || patch.linearCorner || patch.squaredCorner);
}

}  // namespace
