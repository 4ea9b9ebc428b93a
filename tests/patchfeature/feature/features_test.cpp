#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "patchfeature/feature/compact_rect_feature.h"
#include "patchfeature/feature/fourier_feature.h"
#include "patchfeature/feature/sample.h"
#include "patchfeature/feature/sequence.h"
#include "patchfeature/planted.h"
#include "patchfeature/scan/plain_scan.h"
#include "support/expect_fatal.h"
#include "support/pictures.h"
#include "support/vector_levels.h"

namespace {

std::string numbers(const std::string& type, const std::string& values) {
  const auto count = values.empty() ? 0 : std::count(values.begin(), values.end(), ',') + 1;
  return " kbs_" + type + "Arr size = " + std::to_string(count) + " ( " + values + " ) ";
}
std::string floats(const std::string& values) { return numbers("Float", values); }

const std::string twoByTwo = " patch width = 2 patch height = 2 ";

std::string votes(const std::string& thresholds, const std::string& weights) {
  return "qpf_PixelFeature 1.00 thr arr =" + floats(thresholds) + "wgt arr =" + floats(weights) +
         twoByTwo;
}
std::string constant(const std::string& activity) {
  return votes("-9, 0, 0, 0", activity + ", 0, 0, 0");
}
std::string tables(const std::string& factor) {
  return "qpf_NdpFeature 1.00 h size = 3 thr = -1 fac = " + factor + twoByTwo +
         "wgt arr =" + floats("1, 2, 3, 10, 20, 30, 100, 200, 300, 1000, 2000, 3000");
}
const std::string logistic = "qpf_LogisticFeature 1.00 data =" + numbers("Byte", "1, 3, 0, 2") +
                             "ffc = 0.5 sum = 3 thr = 1" + twoByTwo + "post fac = -2";
std::string correlation(const std::string& column, const std::string& offset) {
  return "qpf_GlpFeature 1.00 ptc arr =" + numbers("Byte", column) +
         "idx arr =" + numbers("Short", offset) + "fac arr =" + floats("1") +
         "thr arr =" + floats("-1") + "act arr =" + floats("5, 6, 7") + "width = 1 height = 2" +
         twoByTwo + "tbl size = 3";
}
std::string sequence(const std::string& accept, const std::string& reject, bool normalized) {
  return "qpf_Sequence 1.00 feature arr = " + collectionText({constant("1"), constant("2")}) +
         "acc thr arr =" + floats(accept) + "rej thr arr =" + floats(reject) + twoByTwo +
         "normalized output = " + (normalized ? "true" : "false");
}
// Two weak classifiers of one pixel each, the upper left and the upper right one.
std::string rects(const std::string& thresholds) {
  return "qpf_RectFeature 1.00" + twoByTwo +
         "tbl size = 4 idx arr =" + numbers("Short", "0, 1, 3, 4, 1, 2, 4, 5") +
         "cnt arr =" + numbers("Short", "1, 1") + "wgt arr =" + floats("1, 1") +
         "thr arr =" + floats("0, 1") + "act arr =" + floats("0, 4, 0, 0, 0, 0, 6, 0") +
         "rej arr =" + floats(thresholds);
}

// Mean 20 and deviation 10, so the normalised pixels are -1, 1 and 1, -1. The stride is 3.
const uint8_t patch[] = {10, 30, 99, 30, 10};

TEST(PatchFeatures, JudgeAPatchAndItsSampleAlike) {
  const struct {
    const char* name;
    std::string model;
    double activity;
  } cases[] = {
      {"a pixel on its threshold votes against", votes("-2, 1, 0, 0", "1, 2, 4, 8"), 1 - 2 + 4 - 8},
      {"a tie picks the even bin", tables("0.25"), 1 + 10 + 100 + 1000},
      {"bins are clamped", tables("50"), 1 + 30 + 300 + 1000},
      {"bins wrap around at 16 bits", tables("32768.5"), 1 + 20 + 200 + 1000},
      {"beyond 32 bits is bin 0", tables("1e12"), 1111},
      {"logistic", logistic, -2 * std::tanh(-0.5)},
      {"a template that matches", correlation("0, 9", "0"), 7},
      {"its opposite", correlation("0, 9", "1"), 5},
      {"a flat template", correlation("9, 9", "0"), 6},
      {"the factor comes before the threshold: 1 * 4 - 3 is bin 1",
       replaced(replaced(correlation("0, 9", "0"), "( 1 )", "( 4 )"), "( -1 )", "( 3 )"), 6},
      {"a sequence adds up", sequence("", "", false), 3},
      {"undecided", sequence("9", "1, 3", true), 0.5 * std::tanh(1.5)},
      {"accepted on the threshold", sequence("1", "", true), 0.5},
      {"accepted late", sequence("2, 2", "", true), 1.5 - std::exp(-1.0)},
      {"rejection comes first", sequence("0", "3", true), -1.5 + std::exp(-2.0)},
      {"rejected with its sum", sequence("", "3", false), 1},
      {"rectangles add up", rects(""), 10},
      {"the last margin over the weak classifiers", rects("4, 7"), 1.5},
      {"rejected by the second", rects("-1e20, 11"), -0.5},
  };
  qpf_Sample sample;
  expectForm(
      "qpf_Sample 1.00\ndata =    kbs_ByteArr size = 4 ( 10, 30, 30, 10 )\navg =     20\ninv dev = "
      "0.1\n",
      sample);
  for (const auto& [name, model, activity] : cases) {
    const kbs_ObjectRef feature = objectFrom(model);
    EXPECT_NEAR(feature.as<qpf_Feature>().patchActivity(patch, 3), activity, 1e-6) << name;
    EXPECT_NEAR(feature.as<qpf_Feature>().sampleActivity(sample), activity, 1e-6) << name;
  }
}

TEST(PatchFeatures, RefuseModelsThatWouldReadOutsideTheirData) {
  const std::string compact =
      written(qpf_CompactRectFeature(objectFrom(rects("4, 7")).as<qpf_Feature>()));
  const std::string broken[] = {
      votes("0, 0, 0", "1, 2, 4, 8"),
      replaced(tables("1"), "h size = 3", "h size = 4"),
      replaced(tables("1"), "h size = 3", "h size = 0"),
      replaced(logistic, "height = 2", "height = 3"),
      correlation("0", "0"),
      correlation("0, 9", "2"),
      correlation("0, 9", "-1"),
      rects("4"),
      replaced(rects(""), "4, 5", "4, 9"),
      replaced(rects(""), "( 1, 1 )", "( 1, 2 )"),
      replaced(rects(""), "( 1, 1 )", "( -1, 2 )"),
      replaced(rects(""), "tbl size = 4", "tbl size = 5"),
      replaced(compact, "tbl size =     4", "tbl size = 5"),
      replaced(compact, "patch width =  2", "patch width = 1"),
      replaced(compact, "16384, 2", "16384, 0"),
      "qpf_FourierFeature 1.00 fac arr =" + floats("1, 1") + "thr arr =" + floats("1, 1") +
          "act arr =" + floats("1, 1") + twoByTwo + "tbl size = 1",
  };
  for (const std::string& model : broken) EXPECT_FATAL(objectFrom(model)) << model;
}

TEST(PatchFeatures, ASequenceNeedsRoomForItsLargestMember) {
  kbs_ObjectRef feature = objectFrom(sequence("", "", false));
  feature.as<qpf_Sequence>().patchSize = {1, 1};
  qpf_Sample sample;
  sample.data.setSize(3);
  EXPECT_FATAL(feature.as<qpf_Feature>().sampleActivity(sample));
}

TEST(FourierFeature, LooksUpTheAmplitudesOfTheFadedPatch) {
  constexpr int32_t side = 8, bins = 2000;
  std::mt19937 random(1);
  uint8_t pixels[side * side];
  for (uint8_t& pixel : pixels) pixel = uint8_t(random());

  double faded[side * side], mean = 0, fadedMean = 0, variance = 0;
  for (const uint8_t pixel : pixels) mean += pixel / 64.0;
  for (int32_t i = 0; i < 64; ++i) {
    faded[i] = (pixels[i] - mean) / (1 + std::exp(2 * (std::hypot(i % 8 - 4, i / 8 - 4) - 3)));
    fadedMean += faded[i] / 64;
  }
  for (const double pixel : faded) variance += (pixel - fadedMean) * (pixel - fadedMean) / 64;

  // Each table gives back its amplitude, with a weight that tells the frequencies apart.
  qpf_FourierFeature feature;
  feature.patchSize = {side, side};
  feature.tblSize = bins;
  double expected = 0;
  for (int32_t f = 0; f < 32; ++f) {
    std::complex<double> sum;
    for (int32_t i = 0; i < 64; ++i)
      sum += faded[i] * std::polar(1.0, std::numbers::pi / 4 *
                                            ((f % 8 - 4) * (i % 8) + (f / 8 - 4) * (i / 8)));
    expected += f * std::abs(sum) / 64 / std::sqrt(variance);
    feature.facArr.append(bins);
    feature.thrArr.append(0);
    for (int32_t bin = 0; bin < bins; ++bin) feature.actArr.append(float(f * bin) / bins);
  }
  EXPECT_NEAR(feature.patchActivity(pixels, side), expected, 0.05);
}

float windowActivity(const qpf_Feature& feature, const kim_ByteImage& picture) {
  qpf_WindowSums sums;
  sums.build(picture);
  return sums.activity(feature, 0, 0, {sums.imageSize(), 0});
}

TEST(RectFeature, AWindowGetsTheMeanMarginOfTheStagesInBothForms) {
  kim_ByteImage picture(2, 2);
  std::copy_n("\x0a\x1e\x1e\x0a", 4, picture.data());
  const std::pair<const char*, float> cases[] = {{"4, 7", 1.5f},   {"1, 5", 4},
                                                 {"-1e20, 7", 3},  {"5, 0", -1},
                                                 {"0, 11", -0.5f}, {"-1e20, 11", -1}};
  for (const auto& [thresholds, activity] : cases) {
    const kbs_ObjectRef feature = objectFrom(rects(thresholds));
    EXPECT_EQ(windowActivity(feature.as<qpf_Feature>(), picture), activity) << thresholds;
    EXPECT_NEAR(windowActivity(qpf_CompactRectFeature(feature.as<qpf_Feature>()), picture),
                activity, 1e-3)
        << thresholds;
  }
}

TEST(CompactRectFeature, HasThisProgram) {
  kbs_ObjectRef feature = objectFrom(rects("4, 6"));
  feature.as<qpf_RectFeature>().wgtArr[1] = -46.5f;
  qpf_CompactRectFeature compact(feature.as<qpf_Feature>());
  const std::string form =
      "qpf_CompactRectFeature 1.01\npatch width =  2\npatch height = 2\ntbl size =     4\n"
      "data =         kbs_ShortArr size = 26 ( 24576, 2, "
      "1, 1, 0, 0, 1, 1, 683, -512, -32000, 0, -32000, -32000, "
      "1, 1, 1, 0, 1, 1, -31744, 512, -16000, -16000, 32000, -16000 )\nact adjust =   0.000125\n";
  EXPECT_EQ(written(compact), form);
  expectForm(form, compact);

  feature.as<qpf_RectFeature>().wgtArr[1] = 62;
  EXPECT_FATAL(compact.copy(*feature.object));
  EXPECT_FATAL(compact.copy(*objectFrom(rects("")).object));
  EXPECT_FATAL(compact.copy(*objectFrom(logistic).object));
}

TEST(RectFeature, TurnedOrMirroredItJudgesTheTurnedOrMirroredPatchTheSame) {
  constexpr int32_t width = 12, height = 9;
  using Place = std::pair<int32_t, int32_t>;
  const struct {
    void (qpf_Feature::*transform)();
    bool swapsSides;
    Place (*moved)(int32_t x, int32_t y);
  } cases[] = {
      {&qpf_Feature::rotateClockwise, true,
       [](int32_t x, int32_t y) { return Place(height - 1 - y, x); }},
      {&qpf_Feature::rotateCounterClockwise, true,
       [](int32_t x, int32_t y) { return Place(y, width - 1 - x); }},
      {&qpf_Feature::mirrorLeftRight, false,
       [](int32_t x, int32_t y) { return Place(width - 1 - x, y); }},
      {&qpf_Feature::mirrorTopBottom, false,
       [](int32_t x, int32_t y) { return Place(x, height - 1 - y); }},
  };
  std::mt19937 random(2);
  const kim_ByteImage picture = noisePicture(width, height, random);
  for (const auto& [transform, swapsSides, moved] : cases) {
    kim_ByteImage changed(swapsSides ? height : width, swapsSides ? width : height);
    for (int32_t y = 0; y < height; ++y)
      for (int32_t x = 0; x < width; ++x)
        changed(moved(x, y).first, moved(x, y).second) = picture(x, y);

    qpf_RectFeature rect = randomRectFeature({width, height}, 20, random);
    for (int32_t weak = 0; weak < 20; ++weak) rect.rejArr.append(-20);
    qpf_CompactRectFeature compact(rect);
    for (qpf_Feature* feature : std::initializer_list<qpf_Feature*>{&rect, &compact}) {
      const float before = windowActivity(*feature, picture);
      (feature->*transform)();
      EXPECT_GT(before, 0);
      EXPECT_EQ(windowActivity(*feature, changed), before);
    }
  }
}

TEST(RectFeature, AListOfWindowsGetsTheBitsOfSingleWindows) {
  std::mt19937 random(3);
  qpf_SatScanner scanner;
  scanner.init(noisePicture(90, 60, random), {});
  const qpf_RectFeature plain = randomRectFeature({24, 24}, 9, random);
  const qpf_RectFeature staged = randomCascade(scanner, {2, 3, 5}, random);
  const qpf_CompactRectFeature compact(staged);
  // Large factors take the responses beyond 16, 24 and 32 bits.
  const float factors[] = {0,    0.0135f, 0.0135f, 0.0135f, 0.5f,    700,
                           3e4f, 2e5f,    1e7f,    1e9f,    INFINITY};

  atEveryVectorLevel([&] {
    for (const qpf_Feature* feature :
         std::initializer_list<const qpf_Feature*>{&plain, &staged, &compact})
      for (const int32_t count : {1, 3, 4, 7, 8, 9, 60, 1024, 2300}) {
        std::vector<int32_t> corners;
        std::vector<float> invDevs, activities(count, 77), expected(count, 77);
        for (int32_t i = 0; i < count; ++i) {
          corners.push_back(i / 66 * scanner.sums().stride() + i % 66);
          invDevs.push_back(factors[random() % std::size(factors)]);
        }
        if (count > 5) std::swap(corners[1], corners[2]);  // neighbours only at first sight
        const qpf_WindowList list{scanner.sums().window(0, 0), scanner.sums().stride(), count,
                                  corners.data(), invDevs.data()};
        feature->integralActivities(list, activities.data());
        feature->qpf_Feature::integralActivities(list, expected.data());
        ASSERT_EQ(activities, expected) << feature->classId().name;
      }
  });
}

}  // namespace
