// Jets by way of the spectrum, and what they share with those from the pixels around a point.
#include <gtest/gtest.h>

#include "gabor/dense_jet_image.h"
#include "gabor/dense_jet_transform.h"
#include "gabor/new_trafo.h"
#include "gabor/on_demand_jet_image.h"
#include "gabor/pyramid_jet_image.h"
#include "gabor/pyramid_jet_transform.h"
#include "geometry/cluster2d.h"
#include "kernel/basic/string.h"
#include "pictures.h"
#include "support/expect_fatal.h"

namespace {

constexpr float pi = 3.1415927f;

// Two levels halve the wave number, from pi / 2 to pi / 4, which is what the steps of a pyramid
// are made for.
kgc_GaborParam bankOf(int32_t levels, int32_t directions) {
  kgc_GaborParam bank;
  bank.init(levels, directions, pi / 2, std::sqrt(0.5), 2 * pi, 6);
  return bank;
}

// All kinds of transform, as a jet asks for them.
template <class Jet>
krt_TmplPtr<kvc_CueImage> imageOfJets(const kim_Image& picture, const kgc_GaborParam& bank,
                                      int32_t kind) {
  // The jet carries the bank to the transform, and the transform names the class of image it can
  // fill. The caller needs to know neither class.
  Jet jet;
  jet.bank = bank;
  const krt_TmplPtr<kvc_Trafo> trafo = jet.newTrafo(kvc_TrafoKind(kind));
  const krt_TmplPtr<kvc_CueImage> image = kvc_CueImage::create(trafo->cueImageClass());
  trafo->transform(picture, *image);
  return image;
}

TEST(FrequencyKernel, CutsItsSquareOutOfTheSpectrum) {
  kgc_FrqKernel kernel;
  kernel.init({pi / 2, 0}, 2 * pi, 2, 128);
  EXPECT_EQ(kernel.widthExp, 4);
  EXPECT_NEAR(kernel.kOffset.x, pi / 2, 1e-6);
  // The zero frequency lies at 64, and pi / 2 is 32 steps of 2 pi / 128 to the right of it. The
  // square of 16 thus has its middle at (96, 64) and runs from 88 to 104 across and from 56 to 72
  // down.
  EXPECT_EQ(kernel.section.vecMin, kts_Int2DVec(88, 56));
  EXPECT_EQ(kernel.section.vecMax, kts_Int2DVec(104, 72));
  EXPECT_NEAR(kernel.kernel(8, 8), 2 * pi, 1e-4);

  // Moved inside at the right border, and the middle with it.
  kernel.init({3, 0}, 2 * pi, 2, 128);
  // A wave number of 3 is about 61 steps, so column 125, too near the border at 128 for its
  // square. The offset must tell where the middle went, not where it was asked to be.
  EXPECT_EQ(kernel.section.vecMax.x, 128);
  EXPECT_NEAR(kernel.kOffset.x, (128 - kernel.kernel.width() / 2 - 64) * 2 * pi / 128, 1e-5);

  // As large as the spectrum; blind to the zero frequency.
  kernel.init({pi / 2, 0}, 0.5f, 1000, 32);
  EXPECT_EQ(kernel.kernel.width(), 32);
  EXPECT_NEAR(kernel.kOffset.x, 0, 1e-6);
  // Entry (16, 16) is the zero frequency in a spectrum of 32, and a kernel must not answer to
  // brightness.
  EXPECT_NEAR(kernel.kernel(16, 16), 0, 1e-6);
}

TEST(JetImages, AgreeOnASmoothPicture) {
  const kgc_GaborParam bank = bankOf(4, 8);
  const kim_ByteImage picture = texture(128);
  const auto spatial = imageOfJets<kgc_APhCue>(picture, bank, 9);
  ASSERT_TRUE(spatial->isKindOf(kgc_APhSpcCueImg::descriptor()));
  const auto pyramid = imageOfJets<kgc_APhCue>(picture, bank, 0);
  const auto dense = imageOfJets<kgc_APhCue>(picture, bank, 1);
  for (int32_t i = 0; i < 60; ++i) {
    // 37 and 53 are odd, so the coordinates do not repeat within 128 steps and the points spread
    // over the picture.
    const float x = float(i * 37 % 128);
    const float y = float(i * 53 % 128);
    // Copied once and compared with both other images. They must agree in similarity and also find
    // almost no displacement, so a constant shift between the transforms would show.
    const kgc_APhCue jet = kbs_as<kgc_APhCue>(spatial->cueAt(x, y));
    for (const auto& image : {pyramid, dense}) {
      kts_Float2DVec disp;
      EXPECT_GT(image->cueAt(x, y).dispSimilarity(jet, disp), 0.97) << x << ", " << y;
      EXPECT_LT(disp.norm(), 0.2) << x << ", " << y;
      EXPECT_NEAR(image->cueAt(x, y).similarity(image->cueAt(x, y)), 1, 1e-5);
    }
  }
}

TEST(JetImages, WithoutPhasesHaveTheSameMagnitudes) {
  const kgc_GaborParam bank = bankOf(4, 4);
  const kim_ByteImage picture = noisePicture(64, 64, 4);
  for (const int32_t kind : {0, 1, 2}) {
    const auto image = imageOfJets<kgc_AbsCue>(picture, bank, kind);
    // Jets with phases are taken as kind 0 when the magnitudes come from kind 2, so kinds 0 and 2
    // are held against the same reference.
    const auto withPhases = imageOfJets<kgc_APhCue>(picture, bank, kind == 1 ? 1 : 0);
    kge_Cluster2D points;
    // Whole pixels only, so precision between pixels plays no part. (-1, 17) and (31, 130) lie
    // outside and stand for (63, 17) and (31, 2).
    for (const kts_Float2DVec p : {kts_Float2DVec(0, 0), {63, 63}, {-1, 17}, {31, 130}, {8, 8}})
      points.append(p);
    kgc_AbsHomCueArr jets;
    image->cues(points, jets);
    for (int32_t i = 0; i < points.size(); ++i) {
      const auto& jet = kbs_as<kgc_APhCue>(withPhases->cueAt(points[i].x, points[i].y));
      for (int32_t j = 0; j < jet.size(); ++j)
        EXPECT_NEAR(jets.row(i)[j], jet.coeffArr[j].abs, 1e-5) << "kind " << kind;
    }
    EXPECT_EQ(image->subPixelPrecision(), kind != 0);
  }
}

TEST(JetImages, RoundToTheNearestPixelAndRepeat) {
  const kgc_GaborParam bank = bankOf(4, 4);
  const kim_ByteImage picture = noisePicture(64, 64, 4);
  for (const int32_t kind : {0, 1}) {
    const auto image = imageOfJets<kgc_AbsCue>(picture, bank, kind);
    const auto same = [&](float x1, float y1, float x2, float y2) {
      const kgc_AbsCue a = kbs_as<kgc_AbsCue>(image->cueAt(x1, y1));
      const auto& b = kbs_as<kgc_AbsCue>(image->cueAt(x2, y2));
      return std::equal(a.coeffArr.begin(), a.coeffArr.end(), b.coeffArr.begin());
    };
    // Halves go to the even pixel, 2.5 to 2 and 3.5 to 4, and positions outside wrap: -1 to 63 and
    // 70 to 6.
    EXPECT_TRUE(same(2.5f, 3, 2, 3));
    EXPECT_TRUE(same(3.5f, 3, 4, 3));
    EXPECT_TRUE(same(-1, 70, 63, 6));
    // Guards the lines above, which an image with the same jet everywhere would pass too.
    EXPECT_FALSE(same(2, 3, 3, 3));
  }
}

// Two kernels whose responses are the plane 1 + x + 3 y, at each pixel and at each fourth, and one
// that answers 1 everywhere.
TEST(PyramidJetImage, InterpolatesBetweenItsResponses) {
  kgc_AbsPyrCueImg image;
  image.init(16, 16, bankOf(1, 3));
  for (int32_t i = 0; i < 3; ++i) {
    // The coarse responses hold the plane at every fourth pixel. It is linear, so interpolating
    // between them gives it back exactly.
    const int32_t step = i == 0 ? 1 : 4;
    kim_FloatImage& response = image.response(i);
    response.setSize(16 / step, 16 / step);
    for (int32_t y = 0; y < response.height(); ++y)
      for (int32_t x = 0; x < response.width(); ++x)
        response(x, y) = i == 2 ? 1 : float(1 + step * (x + 3 * y));
  }
  // Comes after all responses are filled, since it checks whether their sizes fit the image.
  image.finish();
  // At (5, 9) the plane is 1 + 5 + 27 = 33. Without precision between pixels, (5.4, 8.6) is
  // rounded to that point; with it, (5.5, 8.75) gives 32.75, and so does (21.5, -7.25), one period
  // of 16 further on both axes.
  const struct {
    bool subPixel;
    float x, y;
    float shown;
  } cases[] = {{false, 5, 9, 33},
               {false, 5.4f, 8.6f, 33},
               {true, 5, 9, 33},
               {true, 5.5f, 8.75f, 32.75f},
               {true, 21.5f, -7.25f, 32.75f}};
  for (const auto& c : cases) {
    image.setSubPixelPrecision(c.subPixel);
    const kgc_AbsCue& jet = image.cueAt(c.x, c.y);
    // Jets are normalised, so the kernel that answers 1 supplies the scale to divide by.
    for (int32_t i = 0; i < 2; ++i)
      EXPECT_NEAR(jet.coeffArr[i] / jet.coeffArr[2], c.shown, 1e-3) << c.x << ", " << c.y;
  }
  // The responses at (6, 0) are 7, 7 and 1, with squares that add up to 99.
  EXPECT_EQ(image.cueAt(6, 0).coeffArr[2], 0.100503787f);  // 1 / sqrt(99), in single precision
}

TEST(DenseJetImage, MovesPhasesBetweenPixels) {
  const kgc_GaborParam bank = bankOf(2, 4);
  const auto image = imageOfJets<kgc_APhCue>(noisePicture(64, 64, 4), bank, 1);
  const kgc_APhCue at = kbs_as<kgc_APhCue>(image->cueAt(0, 5));
  const auto& beside = kbs_as<kgc_APhCue>(image->cueAt(64.25f, 5));
  for (int32_t i = 0; i < at.size(); ++i) {
    // 64.25 is a quarter pixel right of column 0 after wrapping. A wave of k.x = pi / 2 turns by
    // 4096 there, an eighth of half a turn.
    const int16_t turned = int16_t(beside.coeffArr[i].phase.value - at.coeffArr[i].phase.value);
    EXPECT_NEAR(turned, 0.25 * bank.kArr[i].x * 32768 / pi, 1);
  }
}

TEST(PyramidJetImage, IsReadAsItWasWritten) {
  const auto image = imageOfJets<kgc_APhCue>(noisePicture(64, 64, 4), bankOf(4, 4), 0);
  kbs_String text;
  image->writeToString(text);
  kgc_APhPyrCueImg again;
  again.readFromString(text);
  const auto& jet = kbs_as<kgc_APhCue>(image->cueAt(13, 22));
  const kgc_APhCue& same = again.cueAt(13, 22);
  for (int32_t i = 0; i < jet.size(); ++i) {
    // Numbers go through text, so a small difference is allowed; 16 is a 4096th of a full turn.
    EXPECT_NEAR(same.coeffArr[i].abs, jet.coeffArr[i].abs, 1e-4);
    EXPECT_LT(std::abs(int16_t(same.coeffArr[i].phase.value - jet.coeffArr[i].phase.value)), 16);
  }
}

TEST(PyramidJetImage, RefusesResponsesThatDoNotFit) {
  // In turn: an image without width, a width three times the responses, a response larger than the
  // image, a second response finer than the first, and a side of 12 that does not halve out of 64.
  const struct {
    int32_t width;
    int32_t sides[2];
  } cases[] = {{0, {8, 8}}, {48, {16, 16}}, {16, {32, 16}}, {64, {8, 16}}, {64, {12, 8}}};
  for (const auto& c : cases) {
    kgc_AbsPyrCueImg image;
    image.init(c.width, c.width, bankOf(1, 2));
    for (int32_t i = 0; i < 2; ++i) image.response(i).setSize(c.sides[i], c.sides[i]);
    EXPECT_FATAL(image.finish()) << c.width;
  }
  // An image never filled still hands out a jet of its own class.
  EXPECT_EQ(kgc_APhPyrCueImg().cueAt(1, 1).classId().id, kgc_APhCue::descriptor().id);

  kgc_GaborParam increasing;
  // With a factor of 2 the wave numbers grow from level to level, where the pyramid needs them to
  // fall.
  increasing.init(2, 2, 0.5, 2, 6, 2);
  EXPECT_FATAL(imageOfJets<kgc_APhCue>(noisePicture(64, 64, 1), increasing, 0));
}

TEST(SpectrumTransforms, RefuseOtherPictures) {
  for (const int32_t kind : {0, 1}) {
    // The spectrum needs a square picture with a power of two as its side: 64 by 32 fails the
    // first, 48 by 48 the second.
    EXPECT_FATAL(imageOfJets<kgc_APhCue>(noisePicture(64, 32, 1), bankOf(1, 2), kind));
    EXPECT_FATAL(imageOfJets<kgc_APhCue>(noisePicture(48, 48, 1), bankOf(1, 2), kind));
  }
}

TEST(SpectrumTransforms, MatchByBankAndWidth) {
  kgc_APhHomTrf a;
  kgc_APhHomTrf b;
  a.setBank(bankOf(2, 4));
  EXPECT_FALSE(a == b);
  b.setBank(bankOf(2, 4));
  EXPECT_TRUE(a == b);
  kgc_APhHomCueImg image;
  a.transform(noisePicture(64, 64, 1), image);
  // b has not seen a picture yet, so it has no width that could differ. After its own picture of
  // 128 the two no longer match, and a copy takes over bank and width.
  EXPECT_TRUE(a == b);
  b.transform(noisePicture(128, 128, 1), image);
  EXPECT_FALSE(a == b);
  EXPECT_TRUE(a == kgc_APhHomTrf(b));
}

}  // namespace
