#include <vector>

#include "classifier/classifier.h"
#include "facerec/gender/classifier.h"
#include "facerec/gender/gabor_gender_feature.h"
#include "facerec/gender/log_loss_gabor_feature.h"
#include "facerec/gender/qcl_classifier.h"
#include "facerec/gender/rect_gender_feature.h"
#include "image/rgb_byte_image.h"
#include "patchfeature/feature/feature.h"
#include "stagedfeature/planted_pattern.h"
#include "support/expect_fatal.h"
#include "support/face_record.h"

namespace {

// Keeps the patch that it is shown, and answers with the activity that gives tanh(1).
class Spy : public qpf_SizedFeature {
 public:
  explicit Spy(int32_t side) : seen(side, side) { patchSize = {side, side}; }

  float activity(const uint8_t* patch, int32_t stride, float, float) const override {
    for (int32_t y = 0; y < seen.height(); ++y)
      std::copy_n(patch + y * stride, seen.width(), seen.row(y));
    return 200;
  }

  mutable kim_ByteImage seen;
};

const kim_ByteImage& watch(kbs_ObjectArr& features, int32_t side) {
  const krt_TmplPtr<Spy> spy = krt_new<Spy>(side);
  features.appendEmpty().object = spy;
  return spy->seen;
}

template <class Level>
kim_ByteImage picture(const Level& level) {
  kim_ByteImage image(200, 200);
  for (int32_t y = 0; y < 200; ++y)
    for (int32_t x = 0; x < 200; ++x) image(x, y) = uint8_t(level(x, y));
  return image;
}

// Upright waves of 1.4 radians a pixel above y = 64, nothing below.
kim_ByteImage stripes() {
  return picture([](int32_t x, int32_t y) { return y < 64 ? 128 + 100 * std::sin(1.4 * x) : 128; });
}

kgp_SpatialGraph eyes(float scale, float x = 0, float y = 0) {
  return makeGraph({{0, x + 8 * scale, y + 16 * scale}, {1, x + 24 * scale, y + 16 * scale}});
}

TEST(RectGenderFeature, JudgesTheUprightWindowAroundTheFace) {
  const kim_ByteImage ramp = picture([](int32_t x, int32_t) { return x; });
  qgc_RectGenderFeature feature;
  feature.refGraph = eyes(1);
  const kim_ByteImage& window = watch(feature.featureArr, 28);

  kgp_SpatialGraph face = eyes(2, 60, 40);
  for (const double roll : {0.0, 0.5}) {
    face.rotateAroundCenter(roll, {60 + 28, 40 + 28, 0}, face, kgp_ALL_NODES);
    EXPECT_FLOAT_EQ(feature.evaluate(ramp, face), std::tanh(1.0f));
    EXPECT_NEAR(window(0, 0), 60, 1);
    EXPECT_NEAR(window(27, 27), 60 + 54, 1);
  }
  EXPECT_GT(feature.evaluate(ramp, eyes(1, 60, 40)), 0);
  for (const kgp_SpatialGraph& unfit : {eyes(0.9f, 60, 40), eyes(2, 170, 40), eyes(8), eyes(0)})
    EXPECT_EQ(feature.evaluate(ramp, unfit), 0);
  EXPECT_EQ(feature.evaluate(kim_ByteImage(10, 10), eyes(1)), 0);

  feature.useSubimage = true;
  EXPECT_GT(feature.evaluate(ramp, eyes(2, 170, 40)), 0);
  feature.evaluate(ramp, eyes(2, 60, 40));
  EXPECT_GT(window(27, 0) - window(0, 0), 200);
  feature.patchWidth = 20;
  EXPECT_FATAL(feature.evaluate(ramp, face));
}

TEST(RectGenderFeature, ThePictureBoundsTheSubimage) {
  qgc_RectGenderFeature feature;
  feature.refGraph = eyes(1);
  feature.useSubimage = true;
  watch(feature.featureArr, 28);
  kim_ByteImage large(3000, 2000);
  large.fill(90);
  // The subimage is 32 times the scale wide: 4160 pixels.
  EXPECT_GT(feature.evaluate(large, eyes(130, -320, -820)), 0);
  for (const float scale : {130.0f, 1e4f, 1e30f})
    EXPECT_EQ(feature.evaluate(stripes(), eyes(scale)), 0) << scale;
}

TEST(GaborGenderFeature, ShowsEachKernelAsABlockOfTheMosaic) {
  qgc_GaborGenderFeature feature;
  feature.refGraph = eyes(1);
  feature.levels = feature.orientations = 4;
  const kim_ByteImage& mosaic = watch(feature.featureArr, 32);
  EXPECT_FLOAT_EQ(feature.evaluate(stripes(), eyes(4)), std::tanh(1.0f));

  EXPECT_GT(mosaic(5, 1), 180);
  EXPECT_LT(mosaic(16 + 5, 1), 20);               // the horizontal waves
  EXPECT_GT(mosaic(5, 8 + 1), mosaic(8 + 5, 1));  // the next level, and the next orientation
  feature.orientations = 8;
  EXPECT_FATAL(feature.init());
}

qgc_LogLossGaborFeature logLoss(std::vector<std::pair<kts_Int2DVec, float>> terms) {
  qgc_LogLossGaborFeature feature;
  feature.refGraph = eyes(4);
  feature.levels = 1;
  feature.orientations = 2;
  feature.gaborLocations.append({64, 30});
  feature.featureDimension = 2;
  for (const auto& [indices, weight] : terms) {
    feature.featureIndices.append(indices);
    feature.featureWeights.append(weight);
  }
  return feature;
}

// In the stripes the first magnitude is 1 and the second 0.
TEST(LogLossGaborFeature, SumsItsTerms) {
  EXPECT_NEAR(logLoss({{{0, -1}, 2}, {{0, 0}, 5}, {{0, 1}, 3}}).evaluate(stripes(), eyes(4)), 0.7,
              0.01);
  for (const kts_Int2DVec indices : {kts_Int2DVec(2, -1), {-1, 0}, {0, -2}, {0, 2}})
    EXPECT_FATAL(logLoss({{indices, 1}}).prepare());
  qgc_LogLossGaborFeature oversized = logLoss({{{0, -1}, 2}});
  oversized.workSize = 4097;
  EXPECT_FATAL(oversized.evaluate(stripes(), eyes(4)));
}

TEST(GenderClassifier, WeighsItsFeatures) {
  const struct {
    std::vector<float> weights;
    float class2;
  } cases[] = {{{1, 3, 0}, 0.5f}, {{2, 0, 2}, 0.65f}, {{7}, 0.5f + 0.4f / 6}, {{1, 0, -1}, 0.5f}};
  qmx_GeneralModule module;
  for (const auto& [weights, class2] : cases) {
    qgc_Classifier classifier;
    classifier.processApprovedOnly = false;
    classifier.genderFeatureArr.appendEmpty().setClone(logLoss({{{0, -1}, 6}}));
    classifier.genderFeatureArr.appendEmpty().setClone(logLoss({{{0, -1}, -2}}));
    classifier.genderFeatureArr.appendEmpty().setClone(kbs_IntArr());
    for (const float weight : weights) classifier.weightArr.append(weight);
    readModelText(module, written(classifier));

    qmx_DCR face(recordOf(stripes(), eyes(4)));
    face.approved(false);
    const qmx_DCR result = (face >> module).out();
    EXPECT_NEAR(result.classConfidence(2), class2, 0.002);
    EXPECT_NEAR(result.classConfidence(1), 1 - class2, 0.002);
  }
}

TEST(GenderClassifier, GivesNumbersForBlackPicturesAndFacesOutside) {
  const std::string pixels =
      "feature arr = kbs_ObjectArr size = 1 qpf_PixelFeature 1.00\n"
      "thr arr = kbs_FloatArr size = 4 ( 0, 0, 0.5, 0.5 )\n"
      "wgt arr = kbs_FloatArr size = 4 ( -1, -1, 2, 2 ) patch width = 2 patch height = 2\n"
      "patch width = 32 patch height = 32\n";
  const std::string reference = "ref graph = " + written(eyes(1));
  qmx_GeneralModule module;
  readModelText(module,
                "qgc_Classifier qgc_Classifier version = 1.00\n"
                "gender feature arr = kbs_ObjectArr size = 3 qgc_RectGenderFeature 1.01 " +
                    pixels + "scale step = 1.2 border width = 2 border height = 2\n" + reference +
                    "use subimage = true qgc_GaborGenderFeature 1.01 " + pixels + reference +
                    "levels = 2 orientations = 2\n" + written(logLoss({{{0, 1}, 1}})) +
                    "weight arr = kbs_FloatArr size = 0 ( )");
  for (const kim_ByteImage& image : {kim_ByteImage(8, 8), stripes()}) {
    for (const kgp_SpatialGraph& face :
         {eyes(2), eyes(2, -30, 180), eyes(2, 900, 0), eyes(0), makeGraph({{0, 76, 72}})}) {
      const qmx_DCR result = (qmx_DCR(recordOf(image, face)) >> module).out();
      EXPECT_NEAR(result.classConfidence(1), 0.5, 0.5);
    }
  }
}

class ColourJudge : public qcl_BinClassifier {
 public:
  const char* classTag() const override { return "colour"; }
  float classify(const kim_Image& image, const kgp_SpatialGraph&) const override {
    return image.type() == kim_BYTE_IMAGE ? 0.25f : 1.25f;
  }
};

TEST(QclGenderClassifier, HandsOnTheConfidenceOfItsClass) {
  const struct {
    int32_t classType;
    bool passColour;
    float class1;
  } cases[] = {{1, false, 0.25f}, {2, false, 0.75f}, {0, true, 1.25f}};
  for (const auto& [classType, passColour, class1] : cases) {
    qgc_QclClassifier module;
    module.binClassifier.object = krt_new<ColourJudge>();
    module.classType = classType;
    module.passColorImage = passColour;
    const kpi_CommonDCR result = module.in(recordOf(kim_RGBByteImage(8, 8), eyes(1))).out();
    EXPECT_EQ(result.classConfidence(1), class1);
    EXPECT_EQ(result.classConfidence(2), 1 - class1);
  }
}

// The classifier answers 100 / 128 to the pattern, and 0 to anything else.
TEST(QclGenderClassifier, JudgesAFaceForAnApplication) {
  qmx_GeneralModule module;
  readModelText(module,
                "qgc_QclClassifier 1.00 bin classifier = qlf_BinClassifier 1.02\n"
                "tag = \"gender\" patch size = (16, 16) border = 0 patch trafo = " +
                    planted::trafoText(-1) +
                    "feature = " + replaced(planted::greyQuad(), "shift = 16", "shift = 9") +
                    "stage base = 0.5 conf operator = NULL\n"
                    "class type = 2 pass color image = true\n");
  kim_ByteImage face = flatPicture(100, 100);
  planted::plant(face, 34, 34, 8);
  const std::pair<kim_ByteImage, float> cases[] = {{face, 100.0f / 128}, {kim_ByteImage(8, 8), 0}};
  for (const auto& [image, class2] : cases) {
    qmx_DCR record(recordOf(image, eyes(4, -14, -14)));
    record.approved(false);  // The model takes all records.
    const qmx_DCR result = (record >> module).out();
    EXPECT_EQ(result.classConfidence(2), class2);
    EXPECT_EQ(result.classConfidence(1), 1 - class2);
    EXPECT_EQ(result.classConfidence(3), -1);
  }
  const qmx_DCR oneEye = (qmx_DCR(recordOf(face, makeGraph({{0, 18, 50}}))) >> module).out();
  EXPECT_FALSE(oneEye.approved());
  EXPECT_EQ(oneEye.classConfidence(2), -1);
}

}  // namespace
