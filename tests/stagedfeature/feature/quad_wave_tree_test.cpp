/*
 * Checks quad and wave records, the staged features built from them, and the trees that route a
 * patch between features. The responses of the records are compared with values computed straight
 * from the pixels by normalisedCells(), so the expected numbers owe nothing to integral images.
 * Features are either read from model text or built in memory by threeStages(), whose constant
 * tables let each verdict be worked out by hand. A picture reaches a feature through a patch bound
 * to its sum tables, and the result is added to whatever the opinion already holds.
 */
#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <random>

#include "stagedfeature/colour_patch.h"
#include "stagedfeature/feature/quad_feature.h"
#include "stagedfeature/feature/tree.h"
#include "stagedfeature/feature/wave_feature.h"
#include "stagedfeature/feature/window_judge.h"
#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"
#include "support/pictures.h"

namespace {

using namespace planted;

// A patch that covers a whole image.
struct Window {
  // The patch is bound to the copy held here, so the caller may pass a temporary picture. It
  // refers to the other members and can be used just as long as its Window lives; a temporary
  // Window lasts until the end of the full expression.
  explicit Window(const kim_ByteImage& picture) : image(picture) {
    patch.bindImage(image, sums, squares);
  }
  kim_ByteImage image;
  kbs_IntArr sums, squares;
  qlf_Patch patch;
};

Window patternWindow(int32_t bits = signs) {
  kim_ByteImage image(side, side);
  plant(image, 0, 0, side / 4, bits);
  return Window(image);
}

// The cells of a record, without the region's mean and divided by its pixel count and deviation.
std::vector<double> normalisedCells(const kim_ByteImage& image, const qsf_CellGrid& grid,
                                    int cols) {
  std::vector<double> cells(size_t(cols * cols));
  double sum = 0, squares = 0;
  for (int y = 0; y < cols * grid.h; ++y)
    for (int x = 0; x < cols * grid.w; ++x) {
      const double pixel = image(grid.x + x, grid.y + y);
      // Cells are numbered row by row. With cells of 3 by 2 pixels in 4 columns, pixel (7, 3) lies
      // in row 3 / 2 = 1 and column 7 / 3 = 2, and so counts for cell 1 * 4 + 2 = 6.
      cells[size_t(y / grid.h * cols + x / grid.w)] += pixel;
      sum += pixel;
      squares += pixel * pixel;
    }
  // For n pixels, n * squares - sum * sum is n * n times the variance, so its root is n times the
  // deviation and one division does both. A flat region would make it zero, which is why the
  // callers use noise.
  const double spread = std::sqrt(squares * cols * cols * grid.w * grid.h - sum * sum);
  for (double& cell : cells) cell = (cell - sum / (cols * cols)) / spread;
  return cells;
}

template <class Record>
Record recordAt(uint8_t x, uint8_t y, uint8_t w, uint8_t h) {
  Record record;
  // Assigning through the base sets the grid alone; the other fields keep their defaults until the
  // test fills them in.
  static_cast<qsf_CellGrid&>(record) = {x, y, w, h};
  return record;
}

TEST(QuadRecord, RespondsWithTheSignedSumOfItsCells) {
  const Window window(noisePicture(24, 20));
  auto record = recordAt<qlf_CompactQuadData>(2, 1, 3, 2);
  record.setSig(signs);  // As many cells of each sign, so the mean does not count.
  const std::vector<double> cells = normalisedCells(window.image, record, 4);
  double expected = 0;
  // Bit i, counted from the lowest, belongs to cell i: a set bit adds the cell and a clear one
  // subtracts it.
  for (size_t i = 0; i < 16; ++i) expected += (signs >> i & 1) ? cells[i] : -cells[i];
  const auto response = [&](float minVariance) {
    return record.response(window.patch.linearCorner, window.patch.squaredCorner, 25, minVariance);
  };
  EXPECT_NEAR(response(0), expected, 1e-6);
  // The variance of bytes cannot exceed 127.5 * 127.5 = 16256.25, so a minimum of 16384 turns down
  // even strong noise.
  EXPECT_EQ(response(128 * 128), 0);
}

TEST(WaveRecord, RespondsWithThePowerOfItsWave) {
  const Window window(noisePicture(24, 20));
  // The cases reach the ends of the fields: -128 is the lowest int8_t, and 1 + 5 * 51 = 256 puts
  // the last cell a full 128 from the bell's centre. A single cell equals its own mean, so there
  // both the expected power and the tolerance are 0.
  const struct {
    int cols, kx, ky, gaussStart, gaussStep;
  } cases[] = {{4, 64, 0, 100, 0}, {5, -37, 21, 64, 32}, {6, 11, -128, 1, 51}, {1, 9, 9, 0, 0}};
  for (const auto& wave : cases) {
    auto record = recordAt<qlf_CompactWaveData>(2, 1, 3, 2);
    record.kx = int8_t(wave.kx);
    record.ky = int8_t(wave.ky);
    record.gaussStart = uint8_t(wave.gaussStart);
    record.gaussStep = uint8_t(wave.gaussStep);
    // With start 64 and step 32, cells 0 to 4 lie at -0.5, -0.25, 0, 0.25 and 0.5, and the outer
    // ones weigh exp(-2.25), about 0.105. A step of 0 switches the bell off.
    const auto bell = [&](int i) {
      const double distance = (wave.gaussStart + i * wave.gaussStep - 128) / 128.0;
      return wave.gaussStep == 0 ? 1 : std::exp(-9 * distance * distance);
    };
    const std::vector<double> cells = normalisedCells(window.image, record, wave.cols);
    // A wave number counts 256ths of a turn per cell, so kx = 64 completes one wave in four
    // columns.
    std::complex<double> sum;
    for (int row = 0; row < wave.cols; ++row)
      for (int col = 0; col < wave.cols; ++col)
        sum += cells[size_t(row * wave.cols + col)] * bell(row) * bell(col) *
               std::polar(1.0, (col * wave.kx + row * wave.ky) * std::numbers::pi / 128);
    const float response = record.response(window.patch.linearCorner, window.patch.squaredCorner,
                                           25, wave.cols, 0, 1.0f / float(wave.cols * wave.cols));
    // std::norm() is the squared magnitude, so the response is compared as a power and not as an
    // amplitude.
    EXPECT_NEAR(response, std::norm(sum), 1e-4 * std::norm(sum)) << wave.cols;

    auto colour = recordAt<qcf_WaveData>(2, 1, 3, 2);
    std::tie(colour.kx, colour.ky, colour.gaussStart, colour.gaussStep) =
        std::tie(record.kx, record.ky, record.gaussStart, record.gaussStep);
    colour.color = 3;
    const kim_ByteImage flat = flatPicture(24, 20);
    // The noise lies in channel 3 and the others are flat, so a record that read the wrong channel
    // would find no wave.
    const ColourPatch patch({flat, flat, flat, window.image});
    EXPECT_NEAR(colour.response(patch.linearCorner, patch.squaredCorner, patch.intWidth, wave.cols,
                                0, 1.0f / float(wave.cols * wave.cols)),
                std::norm(sum), 1e-4 * std::norm(sum))
        << wave.cols;
  }
}

TEST(LookupRecord, FindsTheBinOfAnyResponse) {
  qlf_CompactQuadData record;
  record.argWeight = 2;
  record.argOffset = 1;
  record.actShift = 32 + 16;
  for (size_t i = 0; i < 15; ++i) record.thrArr[i] = uint8_t(i * 17);
  for (size_t i = 0; i < 16; ++i) record.actArr[i] = int8_t(i - 8);
  // The values fit an argument of (response + 1) * 2, rounded with ties to even: 7.25 gives 16.5,
  // thus 16, and stays below the second threshold, 17, while 15.75 gives 33.5, thus 34, and
  // reaches the third. Infinity and NaN must still land in a valid bin.
  const std::pair<float, int> bins[] = {{-1.3f, 0},  {-1.25f, 1}, {7.25f, 1},     {7.3f, 2},
                                        {15.75f, 3}, {1e20f, 15}, {-INFINITY, 0}, {NAN, 0}};
  for (const auto& [response, bin] : bins)
    EXPECT_EQ(record.activityOf(response), bin - 8) << response;
}

TEST(QuadAndWaveRecords, HaveTheirStreamForms) {
  const std::string lookup = "arg weight = 2.5 arg offset = -1\n" + stepTables(200);
  qcf_QuadData quad;
  expectForm("x = 1 y = 2 w = 3 h = 4 sig = 65535\ncolor = 2\n" + lookup, quad);
  EXPECT_EQ(written(quad, ksm_BINARY).size(), 47u);
  qcf_WaveData wave;
  expectForm("x = 1 y = 2 w = 3 h = 4 kx = -5 ky = 6\ngauss start = 7 gauss step = 8 " + lookup +
                 "color = 3\n",
             wave);
  EXPECT_TRUE(written(wave, ksm_BINARY).ends_with(std::string("\x64\x10\x03\0\0\0", 6)));
}

// Turns clockwise, with y pointing down: in an image of 21 by 18, the top left pixel (0, 0) moves
// to (17, 0), the top right of the new one.
kim_ByteImage turnedRight(const kim_ByteImage& image) {
  kim_ByteImage turned(image.height(), image.width());
  for (int32_t y = 0; y < image.height(); ++y)
    for (int32_t x = 0; x < image.width(); ++x) turned(image.height() - 1 - y, x) = image(x, y);
  return turned;
}

// An oblong patch in which the pattern, or slanted stripes, lie off the middle.
TEST(QuadWaveAndTree, FollowATurnedOrMirroredPatch) {
  kim_ByteImage withPattern = flatPicture(21, 18), withStripes = withPattern;
  plant(withPattern, 0, 0);
  // The stripes advance by pi / 4 per pixel across and pi / 8 down. A wave of (64, 32) advances by
  // pi / 2 and pi / 4 per cell, which matches cells of two pixels.
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x)
      withStripes(x, y) = uint8_t(128 + 90 * std::sin((2 * x + y) * std::numbers::pi / 8));
  const auto oblong = [](const std::string& text) {
    return replaced(text, "16 patch height = 16", "21 patch height = 18");
  };
  // The same quad sits in both eval and pos, so the tree follows the patch only if it hands the
  // change on to its children.
  const std::string tree = "qlf_Tree 1.00 root = qlf_Branch 1.00 eval = " + oblong(greyQuad()) +
                           "thr = 0 pos = " + oblong(greyQuad()) +
                           "neg = NULL specs = " + specsText("qlf");
  const std::pair<std::string, kim_ByteImage> models[] = {{oblong(greyQuad()), withPattern},
                                                          {oblong(greyWave(64, 32)), withStripes},
                                                          {tree, withPattern}};
  const struct {
    float degrees, axis;  // an axis of -1: no mirroring
    int quarters;
  } moves[] = {{90, -1, 1}, {180, -1, 2}, {-90, -1, 3}, {0, 0, 0}, {0, 90, 0}, {-270, 0, 1}};

  for (const auto& [text, upright] : models)
    for (const auto& move : moves) {
      SCOPED_TRACE(text.substr(0, 20) + std::to_string(move.degrees) + std::to_string(move.axis));
      // The picture goes through the same steps in the same order as the feature below, first the
      // turn and then the mirroring, because the two do not commute.
      kim_ByteImage image = upright;
      for (int i = 0; i < move.quarters; ++i) image = turnedRight(image);
      if (move.axis == 0) image.mirror();
      if (move.axis == 90) image.flip();
      const kbs_ObjectRef model = objectFrom(text);
      auto& feature = model.as<qlf_Feature>();
      EXPECT_EQ(feature.evaluate(Window(upright).patch), qsf_Verdict::passed);
      feature.rotate(move.degrees);
      if (move.axis >= 0) feature.mirror(move.axis);
      ASSERT_EQ(feature.patchWidth(), image.width());
      EXPECT_EQ(feature.evaluate(Window(image).patch), qsf_Verdict::passed);
      image.flip();
      EXPECT_EQ(feature.evaluate(Window(image).patch), qsf_Verdict::rejected);
      image.fill(90);
      EXPECT_EQ(feature.evaluate(Window(image).patch), qsf_Verdict::rejected);
    }
}

TEST(ColourWave, AnswersToTheStripesInItsOwnChannel) {
  kim_ByteImage stripes(side, side);
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x)
      stripes(x, y) = uint8_t(128 + 90 * std::sin((2 * x + y) * std::numbers::pi / 8));
  kim_ByteImage flipped = stripes;
  flipped.flip();
  // Channels 0 and 3 hold stripes that slant the other way and channel 1 is flat, so the wave can
  // pass in channel 2 alone.
  const ColourPatch patch({flipped, flatPicture(side, side), stripes, flipped});

  std::string text = replaced(greyWave(64, 32), "qlf_CompactWaveFeature", "qcf_WaveFeature");
  text = replaced(text, specsText("qlf"), specsText("qcf"));
  const struct {
    int32_t channel;
    const char* acceptAbove;
    int32_t status;
    float activity, confidence;
  } cases[] = {
      {0, "size = 0 ( )", qsf_Verdict::rejected, -1, 0},
      {1, "size = 0 ( )", qsf_Verdict::rejected, -1, 0},
      {2, "size = 0 ( )", qsf_Verdict::passed, 100, 100},
      {2, "size = 1 ( 99 )", qsf_Verdict::accepted, 100, 100},
  };
  for (const auto& c : cases) {
    const kbs_ObjectRef model = objectFrom(replaced(text, "size = 0 ( )", c.acceptAbove) +
                                           "color = " + std::to_string(c.channel) + "\n");
    qcf_Opinion opinion;
    EXPECT_EQ(model.as<qcf_Feature>().evaluate(patch, opinion), c.status) << c.channel;
    EXPECT_EQ(std::tie(opinion.activity, opinion.confidence), std::tie(c.activity, c.confidence));
  }
}

// Three stages that each add 2 to the activity.
template <class Feature>
Feature threeStages(std::initializer_list<float> rejectBelow, int32_t active) {
  Feature feature;
  feature.records.setSize(3);
  for (auto& record : feature.records) {
    // Every bin holds the same value, so the picture has no influence and the activity after each
    // stage is known beforehand.
    record.actArr.fill(2);
    record.actShift = 16;
    feature.stageSizeArr.append(1);
  }
  for (const float threshold : rejectBelow) feature.rejThrArr.append(threshold);
  feature.activeStageCount = active;
  return feature;
}

void expectVerdict(const qlf_Feature& feature, int32_t status, uint32_t stage, int32_t stages,
                   float activity, float confidence) {
  // Starting from values other than zero shows whether a feature adds to the opinion or overwrites
  // it.
  qlf_Opinion opinion;
  opinion.activity = 1;
  opinion.confidence = 10;
  EXPECT_EQ(feature.evaluate(patternWindow().patch, opinion), status);
  EXPECT_EQ(std::tuple(opinion.status, opinion.stage, int32_t(opinion.stages), opinion.activity,
                       opinion.confidence),
            std::tuple(status, stage, stages, activity, confidence));
}

TEST(QuadAndWave, AddTheirStagesToTheVerdict) {
  using Quad = qlf_CompactQuadFeature;
  // The activity runs 1, 3, 5, 7 and each passed stage adds its margin to the confidence: 10 + (3
  // - 3) + (5 - 0) + (7 - 6) = 16. Equality with the threshold passes.
  expectVerdict(threeStages<Quad>({3, 0, 6}, 3), 0, 3, 3, 7, 16);
  // The second stage fails, as 5 is below 6, so just the first margin counts: 10 + (3 - 1) = 12.
  expectVerdict(threeStages<Quad>({1, 6, 0}, 3), -1, 1, 3, 5, 12);
  expectVerdict(threeStages<Quad>({1, 6, 0}, 1), 0, 1, 1, 3, 12);
  expectVerdict(threeStages<Quad>({1, 6, 0}, -1), -1, 0, -1, 1, 10);
  EXPECT_EQ(threeStages<Quad>({9, 9, 9}, 2).activity(patternWindow().patch), 4);

  auto wave = threeStages<qlf_CompactWaveFeature>({1, 1, 1}, 3);
  // Acceptance needs more than the threshold: 3 does not exceed 3, but 5 exceeds 4, so the second
  // stage accepts with 10 + 2 + 4 = 16 and the third is not run.
  wave.accThrArr.append(3).append(4).append(99);
  expectVerdict(wave, 1, 1, 3, 5, 16);
  wave.setActiveStages(-1);
  expectVerdict(wave, 0, 0, -1, 1, 10);
}

TEST(Tree, RoutesAPatchByTheRunningActivity) {
  using Quad = qlf_CompactQuadFeature;
  qlf_Branch branch;
  expectVerdict(branch, 0, 0, 0, 1, 10);
  // The branch takes just the activity of eval, so the thresholds of 9 reject nothing: 1 + 2 = 3,
  // which also replaces the confidence.
  branch.eval.setClone(threeStages<Quad>({9, 9, 9}, 1));
  branch.thr = 3;
  expectVerdict(branch, 0, 0, 0, 3, 3);
  // An activity equal to thr goes to pos. Its first stage adds the margin 5 - 1 = 4 to the
  // confidence of 3, and the second rejects, since 7 is below 8.
  branch.pos.setClone(threeStages<Quad>({1, 8, 0}, 3));
  expectVerdict(branch, -1, 1, 3, 7, 7);
  // Now 3 is below thr and the empty neg rejects, whereas the empty pos above let the patch pass.
  branch.thr = 3.5f;
  expectVerdict(branch, -1, 0, 0, 3, 3);
  branch.neg.setClone(threeStages<Quad>({0, 0, 0}, 2));

  qlf_Tree tree;
  EXPECT_EQ(tree.evaluate(patternWindow().patch), 0);
  EXPECT_FATAL(tree.patchWidth());
  tree.root.setClone(branch);
  // Through neg, the confidence becomes 3 + 5 + 7 = 15. Started from zero, the activity is 2 from
  // eval and 4 from neg.
  expectVerdict(tree, 0, 2, 2, 7, 15);
  EXPECT_EQ(tree.activity(patternWindow().patch), 6);
  EXPECT_FATAL(tree.setActiveStages(1));
}

TEST(Tree, NeedsRoomForItsLargestFeature) {
  const kbs_ObjectRef branch =
      objectFrom("qlf_Branch 1.00 eval = " + greyQuad() + "thr = 0 pos = NULL neg = " +
                 replaced(greyQuad(), "patch height = 16", "patch height = 30"));
  EXPECT_FALSE(qlf_fitsInto(branch.as<qlf_Feature>(), 16, 29));
  EXPECT_TRUE(qlf_fitsInto(branch.as<qlf_Feature>(), 16, 30));
}

TEST(QuadAndWave, RefuseModelsThatTheyCannotEvaluate) {
  // A channel of 256 would become 0 if it were cut to a byte before the check. The last model has
  // two stages but one acceptance threshold.
  const std::string models[] = {
      replaced(greyQuad(), "x = 0", "x = 1"),
      replaced(greyQuad(), "active stages = 1", "active stages = 2"),
      replaced(greyQuad(), "size = 1 ( 0 )", "size = 0 ( )"),
      replaced(greyQuad(), "size = 1 ( 1 )", "size = 1 ( -1 )"),
      colourQuad(4),
      colourQuad(256),
      replaced(greyWave(0, 0), "cols = 8", "cols = 9"),
      replaced(greyWave(0, 0), "gauss step = 0", "gauss step = 37"),
      replaced(replaced(replaced(greyWave(0, 0), "size = 1 ( 1 )", "size = 2 ( 1, 0 )"),
                        "size = 1 ( 0 )", "size = 2 ( 0, 0 )"),
               "size = 0 ( )", "size = 1 ( 5 )"),
  };
  for (const std::string& model : models) EXPECT_FATAL(objectFrom(model)) << model;
}

}  // namespace
