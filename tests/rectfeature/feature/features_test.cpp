#include <gtest/gtest.h>

#include <bit>
#include <numbers>
#include <random>

#include "image/float_image.h"
#include "rectfeature/feature/cascade_feature.h"
#include "rectfeature/feature/dbf_features.h"
#include "rectfeature/feature/integral_image.h"
#include "rectfeature/feature/local_cascade_feature.h"
#include "rectfeature/feature/local_tree_feature.h"
#include "rectfeature/feature/tree_feature.h"
#include "rectfeature/rect_models.h"
#include "rectfeature/scan/slant_detector.h"
#include "support/expect_fatal.h"
#include "support/pictures.h"
#include "support/stream_forms.h"
#include "support/vector_levels.h"

namespace {

using namespace rect_models;

template <class T>
T fromText(const std::string& text) {
  T object;
  readFrom(text, object);
  return object;
}

kim_IntImage integralOf(const kim_ByteImage& picture) {
  kim_IntImage integral;
  krf_integralImage(picture, integral);
  return integral;
}

Pairs randomPairs(int count, unsigned seed, int width = 24, int height = 24) {
  std::mt19937 random(seed);
  Pairs pairs = {{}, {}, width, height};
  for (int i = 0; i < 2 * count; ++i) {
    const float x = float(random() % unsigned(width - 5));
    const float y = float(random() % unsigned(height - 5));
    for (const float value : {x, y, x + 1 + float(random() % 4), y + 1 + float(random() % 4)})
      pairs.rects.push_back(value);
    if (i % 2) pairs.weights.push_back(float(random() % 1000) / 1000);
  }
  return pairs;
}

// The picture gets darker to the right, so each of these pairs votes with its weight.
const kim_IntImage& ramp() {
  static const kim_IntImage integral = [] {
    kim_ByteImage picture(30, 30);
    for (int32_t i = 0; i < picture.size(); ++i) picture.data()[i] = uint8_t(250 - 8 * (i % 30));
    return integralOf(picture);
  }();
  return integral;
}
Pairs voting(const std::vector<float>& weights) {
  Pairs pairs = {{}, weights};
  for (size_t i = 0; i < weights.size(); ++i)
    for (const float value : {0, 0, 12, 23, 12, 0, 23, 23}) pairs.rects.push_back(value);
  return pairs;
}
std::string responding(float response) { return dbfSet(voting({response})); }

float scoreOf(const std::string& text) {
  return fromText<kbs_ObjectRef>(text).as<krf_Feature>().evaluate(ramp(), 0, 0, 1);
}

std::string node(const std::string& feature, int path, const std::string& upper = "NULL",
                 const std::string& lower = "NULL", int id = 0) {
  return "krf_NodeFeature 1.00 feature ref = " + feature +
         " threshold = 1 upper node ref = " + upper + " lower node ref = " + lower +
         " id = " + std::to_string(id) + " path = " + std::to_string(path) + "\n";
}
std::string margin(float value) { return responding(1 + value); }

TEST(RectFeatures, Scores) {
  const struct {
    const char* name;
    std::string model;
    float score;
  } cases[] = {
      {"no pairs", dbfSet({}), 0},
      {"sum of votes", dbfSet(voting({0.3f, -1})), -0.7f},
      {"darker", dbfSet({{12, 0, 23, 23, 0, 0, 12, 23}, {0.3f}}), -0.3f},
      {"equal means", dbfSet({{0, 0, 4, 4, 0, 8, 4, 12}, {0.3f}}), 0},
      {"no area has mean 0", dbfSet({{2, 2, 2, 9, 0, 0, 4, 4}, {0.3f}}), -0.3f},
      {"early accept", centipede(voting({1.2f, -9}), {1, 1}, {-1, -1}), 0.7f},
      {"early reject", centipede(voting({-1, 9}), {1, 1}, {-0.6f, -1}), -0.9f},
      {"on the band's edges", centipede(voting({1, -3}), {1, 1}, {-1, -2}), -1},
      {"the upper test comes first", centipede(voting({1}), {0}, {5}), 1.5f},
      {"no stages", cascade({}, {}), 1},
      {"half the mean margin", cascade({margin(2), margin(0)}, {1, 1}), 0.5f},
      {"rejected", cascade({margin(0.4f), margin(-0.2f), margin(9)}, {1, 1, 1}), -7.0f / 15},
      {"rejected but positive", cascade({margin(5), margin(-0.5f)}, {1, 1}), 0.625f},
      {"local cascade", localCascade({margin(0.4f), margin(-0.2f)}, {1, 1}, 24), -0.45f},
      {"empty node", node("NULL", 0), 1},
      {"chain", node(margin(0.2f), 0, node(margin(0.4f), -1, node(margin(0.6f), 7))), 0.4f},
      {"chain fails", node(margin(0.5f), 0, node(margin(-0.3f), 0)), -0.3f},
      {"chain fails badly", node(margin(-2.5f), 0), -1},
      {"second chance", node(margin(-0.2f), 0, "NULL", node(margin(0.6f), 0)), 0.3f},
      {"lower side rejects", node(margin(-0.1f), 1, "NULL", node(margin(3), 0)), -1},
      {"upper side rejects", node(margin(0), -1, node(margin(3), 0)), -1},
      {"missing child", node(margin(-0.1f), 2), 1},
      {"a chain below a fork", node(margin(9), 1, node(margin(0.25f), 0)), 0.25f},
  };
  for (const auto& [name, model, score] : cases) EXPECT_NEAR(scoreOf(model), score, 1e-6) << name;
}

TEST(RectFeatures, BrokenModelsAreFatal) {
  for (const std::string& model : {
           dbfSet({{0, 0, 1, 1, 0, 0, 2}, {1}}),
           centipede(voting({1, 1}), {1}, {1, 1}),
           centipede(voting({1, 1}), {1, 1}, {1}),
           cascade({margin(1), margin(1)}, {1}),
           cascade({"NULL "}, {1}),
           localCascade({scanParam()}, {1}, 24),
           node(margin(1), 0, margin(1)),
           node(scanParam(), 0),
           slantDetector({margin(1)}, {}),
           slantDetector({scanParam()}, {1}),
       })
    EXPECT_FATAL(fromText<kbs_ObjectRef>(model)) << model;
  EXPECT_FATAL(scoreOf(node(margin(1), 0, node("NULL", 0))));
}

TEST(RectPairs, NeverReadOutsideTheImage) {
  const auto feature = fromText<krf_DbfSet>(responding(1));
  EXPECT_EQ(feature.evaluate(ramp(), 6, 6, 1), 1);
  EXPECT_FATAL(feature.evaluate(ramp(), 7, 6, 1));
  EXPECT_FATAL(feature.evaluate(ramp(), -1, 0, 1));
  EXPECT_FATAL(feature.evaluate(ramp(), 0, 0, 1.5f));
  EXPECT_FATAL(feature.evaluatePatch(kim_IntImage(24, 23), 1));
  const int32_t xs[] = {0, 7};
  float scores[2];
  EXPECT_FATAL(feature.evaluateRow(ramp(), {xs, 6, 1, std::nullopt}, scores));
  // Mirrored, a rectangle that ends one past the patch starts at 0 and not before the image.
  const auto onePast = fromText<krf_DbfSet>(dbfSet({{12, 0, 24, 9, 0, 0, 9, 9}, {1}}));
  for (const float scale : {1.0f, 0.4f})
    EXPECT_EQ(onePast.evaluate(ramp(), 0, 0, scale, krf_MIRROR_X), 1) << scale;
}

TEST(RectPairs, AMirrorModeSeesTheMirroredPictureAsTheTrainedOne) {
  constexpr int32_t width = 20, height = 14;
  const auto feature = fromText<krf_DbfSet>(dbfSet(randomPairs(30, 1, width, height)));
  const kim_ByteImage upright = noisePicture(width, height);
  const float expected = feature.evaluate(integralOf(upright), 0, 0, 1);
  EXPECT_EQ(feature.evaluatePatch(integralOf(upright), 1), expected);

  for (int32_t mode = 0; mode < 16; ++mode) {
    kim_ByteImage picture(width, width);  // Column 0 and row 0 belong to no rectangle.
    for (int32_t y = 1; y < height; ++y) {
      for (int32_t x = 1; x < width; ++x) {
        const int32_t u = mode & 1 ? width - x : x;
        const int32_t v = mode & 2 ? height - y : y;
        (mode & 4 ? picture(v, u) : picture(u, v)) = upright(x, y);
      }
    }
    EXPECT_EQ(feature.evaluate(integralOf(picture), 0, 0, 1, mode), expected) << mode;
  }
}

// The second rectangle has no area, so the pair votes when the one bright pixel is in the first.
TEST(RectPairs, RoundScaledCornersToTheNearestWithTiesToEven) {
  const auto feature = fromText<krf_DbfSet>(dbfSet({{1, 1, 3, 3, 0, 0, 0, 0}, {1}}));
  const struct {
    float scale;
    int32_t from, to;  // The rectangle begins after `from` and includes `to`.
  } cases[] = {{1.25f, 1, 4}, {1.5f, 2, 4}, {1.75f, 2, 5}};
  for (const auto& [scale, from, to] : cases) {
    for (int32_t i = 0; i < 64; ++i) {
      const int32_t x = i % 8, y = i / 8;
      kim_ByteImage picture(8, 8);
      picture(x, y) = 255;
      const bool inside = x > from && x <= to && y > from && y <= to;
      EXPECT_EQ(feature.evaluate(integralOf(picture), 0, 0, scale), inside ? 1 : 0)
          << scale << " at " << x << ", " << y;
    }
  }
}

TEST(RectPairs, ForgetTheOldModelWhenTheyReadAnother) {
  auto feature = fromText<krf_DbfSet>(responding(1));
  EXPECT_EQ(feature.evaluate(ramp(), 0, 0, 1), 1);
  readFrom(dbfSet({{12, 0, 23, 23, 0, 0, 12, 23}, {2}}), feature);
  EXPECT_EQ(feature.evaluate(ramp(), 0, 0, 1), -2);
  feature.assign(fromText<krf_DbfSet>(responding(3)));
  EXPECT_EQ(feature.evaluate(ramp(), 0, 0, 1), 3);
}

// The last window of each row is the last of the image, so that a sanitizer sees a load beyond it.
void expectRowsLikeSingleWindows(const krf_Feature& feature) {
  for (int32_t mode = 0; mode < 8; ++mode) {
    const float scale = 1 + 0.15f * float(mode);
    const int32_t side = int32_t(std::lrint(23 * scale)) + 1;
    const int32_t step = 1 + mode % 4;
    std::vector<int32_t> xs(krf_WindowRow::maxWindows - 17 * size_t(mode));
    std::generate(xs.begin(), xs.end(), [&, x = 0]() mutable { return x += step; });
    const kim_IntImage integral = integralOf(noisePicture(xs.back() + side, 2 + side));

    std::vector<float> scores(xs.size());
    feature.evaluateRow(integral, {xs, 2, scale, mode}, scores.data());
    for (size_t i = 0; i < xs.size(); ++i)
      ASSERT_EQ(std::bit_cast<uint32_t>(scores[i]),
                std::bit_cast<uint32_t>(feature.evaluate(integral, xs[i], 2, scale, mode)));
  }
}

TEST(RectFeatures, RowsHaveTheBitsOfSingleWindows) {
  const std::string early =
      centipede(randomPairs(5, 1), {2, 0.9f, 1, 1.5f, 9}, {-0.9f, -0.9f, -1, -1, -9});
  const std::string inner = cascade({early, dbfSet(randomPairs(9, 2))}, {-0.3f, 0});
  for (const std::string& model :
       {early, responding(1), dbfSet({}), cascade({}, {}), node(early, 0),
        cascade({dbfSet(randomPairs(7, 3)), inner, early}, {-1, -0.6f, -1})}) {
    const auto feature = fromText<kbs_ObjectRef>(model);
    atEveryVectorLevel([&] { expectRowsLikeSingleWindows(feature.as<krf_Feature>()); });
  }
}

TEST(RectFeatures, CascadesDrawTheirStagesInAGrid) {
  kim_FloatImage drawing;
  fromText<krf_CascadeFeature>(
      cascade({responding(1), responding(2), responding(3), dbfSet(voting({4, 1}))}, {0, 0, 0, 0}))
      .draw(drawing);
  ASSERT_EQ(drawing.width(), 3 * 27);
  ASSERT_EQ(drawing.height(), 2 * 27);
  EXPECT_EQ(drawing(11, 22), 1);
  EXPECT_EQ(drawing(12, 0), -1);
  EXPECT_EQ(drawing(23, 0), 0);
  EXPECT_EQ(drawing(54, 0), 3);
  EXPECT_EQ(drawing(0, 27), 5);
  EXPECT_EQ(drawing(27, 27), 0);
}

TEST(RectTrees, CascadesBecomeChainsAndBack) {
  const std::vector<std::string> stages = {responding(2), responding(4), responding(6)};
  const auto original = fromText<krf_CascadeFeature>(cascade(stages, {1, 2, 3}));
  krf_TreeFeature tree;
  tree.assign(original);
  EXPECT_EQ(tree.evaluate(ramp(), 0, 0, 1), 2);
  EXPECT_EQ(tree.root().upperNode()->upperNode()->id, 2);
  EXPECT_EQ(tree.root().upperNode()->path, 0);

  krf_CascadeFeature back;
  back.copy(tree);
  const auto upToSlopes = [](const std::string& text) { return text.substr(0, text.find("slp")); };
  EXPECT_EQ(upToSlopes(written(back)), upToSlopes(written(original)));
  EXPECT_EQ(back.evaluate(ramp(), 0, 0, 1), original.evaluate(ramp(), 0, 0, 1));

  auto local = fromText<krf_LocalCascadeFeature>(localCascade(stages, {1, 2, 3}, 24));
  krf_LocalTreeFeature localTree;
  localTree.assign(local);
  EXPECT_EQ(localTree.patchWidth(), 24);
  EXPECT_EQ(localTree.evaluate(ramp(), 0, 0, 1), 2);
  EXPECT_FATAL(local.assign(localTree));
  EXPECT_FATAL(tree.copy(local));
  EXPECT_FATAL(local.evaluate(ramp(), 0, 0, 1, 0));
}

TEST(RectTrees, NodesAreFoundAndAttachedAlongThePaths) {
  const std::string upper = node(margin(1), 2, node(margin(2), 2, "NULL", "NULL", 5), "NULL", 1);
  auto root =
      fromText<krf_NodeFeature>(node(margin(0), -1, upper, node(margin(3), 1, "NULL", "NULL", 5)));
  EXPECT_EQ(root.findNode(5), root.upperNode()->upperNode());
  EXPECT_EQ(root.findNode(9), nullptr);

  krf_NodeFeature added;
  added.id = 9;
  root.insertNode(added);
  EXPECT_EQ(root.findNode(9), root.lowerNode()->upperNode());
  EXPECT_FATAL(root.insertNode(added));
  added.id = 10;
  EXPECT_FATAL(root.insertNode(added));  // The last node's path leads nowhere.
}

TEST(RectFeatures, OldCascadesHaveTwoReferenceNodes) {
  const auto old = fromText<krf_CascadeFeature>(
      header("krf_CascadeFeature", "1.01") + "feature arr = " + collectionText({margin(2)}) +
      "thr arr = " + floats({1}) + "ref node pos 0 = ( 1, 2 ) ref node pos 1 = ( 3, 4 )\n" +
      "ref node id 0 = 5 ref node id 1 = 6\n" + patchSize(20, 22) + "slp arr = " + floats({}));
  EXPECT_EQ(old.refCluster()[1], kts_Float2DVec(3, 4));
  EXPECT_EQ(old.refIdArr()[1], 6);
  EXPECT_EQ(old.patchHeight(), 22);
  EXPECT_EQ(old.evaluate(ramp(), 0, 0, 1), 1);

  EXPECT_EQ(scoreOf(header("krf_CascadeFeature", "1.00") +
                    "feature arr = " + collectionText({margin(4)}) + "thr arr = " + floats({1}) +
                    "slp arr = " + floats({7})),
            2);
}

TEST(SlantDetector, TellsWhereAMirroredObjectPoints) {
  for (const float trained : {-3.0f, -2.0f, -0.3f, 0.0f, 0.3f, 2.0f, 3.0f})
    for (int32_t mode = 0; mode < 8; ++mode) {
      float x = std::sin(trained), y = -std::cos(trained);  // the upper end of the object
      if (mode & 1) x = -x;
      if (mode & 2) y = -y;
      if (mode & 4) std::swap(x, y);
      const float angle =
          fromText<krf_SlantDetector>(slantDetector({dbfSet({}), dbfSet({})}, {trained, 9}))
              .slant(ramp(), 0, 0, 1, mode, nullptr);
      EXPECT_NEAR(std::sin(angle), x, 1e-6) << trained << " " << mode;
      EXPECT_NEAR(-std::cos(angle), y, 1e-6) << trained << " " << mode;
      EXPECT_LE(std::fabs(angle), 3.1416f);
    }
}

TEST(SlantDetector, TakesTheBestFeaturesAngle) {
  const auto detector = fromText<krf_SlantDetector>(
      slantDetector({responding(1), responding(4), responding(1)}, {-0.5f, 0.25f, 0.5f}));
  float confidence = -1;
  EXPECT_EQ(detector.slant(ramp(), 5, 5, 1, 0, &confidence), 0.25f);
  EXPECT_EQ(confidence, 2);
  EXPECT_EQ(detector.slant(ramp(), 6, 5, 1, 0, &confidence), 0);
  EXPECT_EQ(confidence, 0);
  EXPECT_EQ(krf_SlantDetector().slant(ramp(), 0, 0, 1, 0, nullptr), 0);
  EXPECT_FALSE(detector.isKindOf(krf_ScanFeature::descriptor()));
}

}  // namespace
