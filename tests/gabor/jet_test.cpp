/*
 * Tests single jets, arrays of jets and the layout found from a bank. Jets made from fixed numbers
 * cover the rules of similarity and the cases where no displacement can be told. Jets cut from a
 * moved texture show that dispSimilarity finds the movement. Array tests cover the shared view
 * that element returns, and what happens when arrays differ in length or hold too little data.
 */
#include <gtest/gtest.h>

#include "../support/fingerprints.h"
#include "gabor/jet_array.h"
#include "gabor/jet_layout.h"
#include "gabor/on_demand_jet_image.h"
#include "geometry/cluster2d.h"
#include "kernel/basic/string.h"
#include "pictures.h"
#include "support/expect_fatal.h"

namespace {

kgc_GaborParam bankOf(int32_t levels, int32_t directions) {
  kgc_GaborParam bank;
  bank.init(levels, directions, 1.57, 0.7071, 6.283, 2);
  return bank;
}

// One jet a row, from fixed numbers.
kgc_APhCue jetOf(const kgc_GaborParam& bank, int32_t seed) {
  // The bank comes first, as its kernel count sets the size. Magnitudes run from 1 to 5 and phases
  // wrap at 65536.
  kgc_APhCue jet;
  jet.bank = bank;
  jet.setSize(bank.kernelCount());
  for (int32_t i = 0; i < jet.size(); ++i)
    jet.coeffArr[i] = {float((i * 7 + seed) % 5 + 1), kbs_Phase(uint16_t(i * 9999 + seed * 777))};
  return jet;
}

TEST(Jet, IsWhollySimilarToItself) {
  kgc_APhCue jet = jetOf(bankOf(3, 4), 1);
  jet.normalize();
  // The start value of 9 shows that the call itself sets the displacement to zero.
  kts_Float2DVec disp(9, 9);
  EXPECT_NEAR(jet.dispSimilarity(jet, disp), 1, 1e-6);
  EXPECT_EQ(disp, kts_Float2DVec(0, 0));
  EXPECT_NEAR(jet.similarity(jet), 1, 1e-6);

  kgc_AbsCue magnitudes;
  magnitudes.copy(jet);
  const kgc_APhCue other = jetOf(jet.bank, 3);
  EXPECT_EQ(other.similarity(magnitudes), magnitudes.similarity(other));
  EXPECT_EQ(jet.similarity(other), magnitudes.similarity(other));

  kgc_APhCue twice = jet;
  for (kbs_AbsPhase& coeff : twice.coeffArr) coeff.abs *= 2;
  // Doubled magnitudes still give 1, so a range is divided by the norms within it. Plain
  // similarity isn't, which is why the jet is normalized above.
  EXPECT_NEAR(jet.dispSimilarityRange(twice, 4, 8, disp), 1, 1e-6);
  EXPECT_NEAR(jet.absSimilarityRange(twice, 4, 8), 1, 1e-6);
}

TEST(Jet, HasNoDisplacementWhereItCannotBeTold) {
  kts_Float2DVec disp(9, 9);
  const kgc_GaborParam single = bankOf(1, 1);
  EXPECT_EQ(jetOf(single, 1).dispSimilarity(jetOf(single, 2), disp), 0);
  EXPECT_EQ(disp, kts_Float2DVec(0, 0));

  // One direction: half a turn counts as -pi, and the wave vectors lie on one line.
  kgc_APhCue a = jetOf(bankOf(2, 1), 1);
  kgc_APhCue b = a;
  for (kbs_AbsPhase& coeff : a.coeffArr) coeff.abs = 1;
  for (kbs_AbsPhase& coeff : b.coeffArr)
    coeff = {1, kbs_Phase(uint16_t(coeff.phase.value + 32768))};
  // Each coefficient gives 1 - pi * pi / 2, about -3.93, so the two together give about -7.87.
  // Values far below -1 are thus regular results of this score.
  EXPECT_NEAR(a.dispSimilarity(b, disp), 2 * (1 - 3.14159265 * 3.14159265 / 2), 1e-5);
  EXPECT_EQ(disp, kts_Float2DVec(0, 0));

  // All the energy in one kernel, whose wave vector is only almost upright.
  for (int32_t i = 0; i < 16; ++i) {
    kgc_APhCue upright = jetOf(bankOf(1, 2), 1);
    kgc_APhCue other = upright;
    upright.coeffArr[0] = {0, kbs_Phase(0)};
    // The 16 phases go once round the circle. The equations are nearly but not exactly singular,
    // so a test for zero alone could let a division run to infinity.
    upright.coeffArr[1] = {1, kbs_Phase(uint16_t(i * 4096))};
    other.coeffArr[1] = {1, kbs_Phase(0)};
    upright.dispSimilarity(other, disp);
    EXPECT_TRUE(std::isfinite(disp.norm())) << i;
  }
}

TEST(Jet, RefusesShorterJets) {
  const kgc_APhCue jet = jetOf(bankOf(2, 4), 1);
  const kgc_APhCue shorter = jetOf(bankOf(1, 4), 1);
  kts_Float2DVec disp;
  EXPECT_FATAL(jet.similarity(shorter));
  EXPECT_FATAL(jet.dispSimilarity(shorter, disp));
  EXPECT_FATAL(jet.absSimilarityRange(shorter, 2, 4));
  kgc_APhCue poor = jet;
  // The jet still has 8 coefficients, but its bank has wave vectors for only 4.
  poor.bank = shorter.bank;
  EXPECT_FATAL(poor.dispSimilarity(jet, disp));
}

// The picture is moved, so that no interpolation takes part in what is measured.
TEST(Jet, TellsHowFarATextureMoved) {
  kgc_GaborParam bank;
  bank.init(5, 8, 1.57, 0.7071, 6.283, 6);
  kgc_APhSpcCueImg still;
  still.setImage(texture(128), bank);
  std::vector<double> found;
  // The longest movement, (1.25, -1.75), is about 2.15 pixels. It can turn the finest waves by
  // 3.4, more than half a turn, but the coarsest by only 0.84.
  for (const kts_Float2DVec moved :
       {kts_Float2DVec(0, 0), {1, 0}, {0, 1.5f}, {-2, 0.25f}, {1.25f, -1.75f}}) {
    kgc_APhSpcCueImg image;
    image.setImage(texture(128, moved.x, moved.y), bank);
    for (const kts_Float2DVec point : {kts_Float2DVec(64, 64), {20, 90}, {100.5f, 33.25f}}) {
      kts_Float2DVec disp;
      // The moved picture's jet asks and the still one is the argument; the other way round, the
      // displacement would change its sign.
      const float similarity = image.cueAt(point).dispSimilarity(still.cueAt(point), disp);
      EXPECT_GT(similarity, 0.9);
      EXPECT_NEAR(disp.x, moved.x, 0.15);
      EXPECT_NEAR(disp.y, moved.y, 0.15);
      found.insert(found.end(), {similarity, disp.x, disp.y});
    }
  }
  expectNear("gabor displacements", found, 1e-4);
}

// element returns the same object each time, pointed at another row. A caller who needs a jet
// beyond the next call must copy it.
TEST(JetArray, HandsOutViewsOfItsRows) {
  const kgc_GaborParam bank = bankOf(5, 8);
  kgc_APhHomCueArr jets;
  jets.setSize(3, bank);
  for (int32_t i = 0; i < 3; ++i) jets.setCue(i, jetOf(bank, i));
  const kgc_APhCue& first = jets.element(0);
  const kgc_APhCue kept = first;
  EXPECT_EQ(&jets.element(2), &first);
  // first was taken from row 0 but now shows row 2, which starts at 2 * 40 = 80.
  EXPECT_EQ(first.coeffArr.data(), jets.row(0) + 80);
  // The copy was made while the view was on row 0, and keeps that row's numbers.
  EXPECT_EQ(kept.coeffArr[7], jetOf(bank, 0).coeffArr[7]);

  // A copy doesn't look into the original.
  kgc_APhHomCueArr copy = jets;
  jets.setSize(500, bank);
  EXPECT_EQ(copy.element(1).coeffArr[39], jetOf(bank, 1).coeffArr[39]);
  EXPECT_FATAL(copy.element(3));

  kgc_AbsHomCueArr magnitudes;
  magnitudes.copy(copy);
  EXPECT_EQ(magnitudes.row(2)[5], copy.row(2)[5].abs);
  // Magnitudes can be taken from full jets, but not the other way, as the phases would be missing.
  EXPECT_FATAL(copy.copy(magnitudes));
}

TEST(JetArray, AveragesOverTheShorterOne) {
  const kgc_GaborParam bank = bankOf(2, 4);
  kgc_APhHomCueArr a;
  kgc_APhHomCueArr b;
  a.setSize(2, bank);
  b.setSize(3, bank);
  for (int32_t i = 0; i < 2; ++i) a.setCue(i, jetOf(bank, i));
  for (int32_t i = 0; i < 3; ++i) b.setCue(i, jetOf(bank, i + 1));
  // The pairs are jets 0 and 1, then 1 and 2. The third jet of b has no partner and doesn't enter
  // the divisor either.
  const float expected =
      (jetOf(bank, 0).similarity(jetOf(bank, 1)) + jetOf(bank, 1).similarity(jetOf(bank, 2))) / 2;
  EXPECT_FLOAT_EQ(a.similarity(b), expected);
  EXPECT_FLOAT_EQ(b.similarity(a), expected);
}

// The text promises 1000 jets of two numbers but holds five numbers. Jets 0 and 1 are whole, while
// jet 2 would need a sixth, so the access is refused rather than the reading.
TEST(JetArray, DoesNotReadBehindAShortTable) {
  kgc_AbsHomCueArr jets;
  jets.readFromString(
      kbs_String("kgc_AbsHomCueArr kgc_AbsHomCueArr version = 1.00\n"
                 "gabor param = kgc_GaborParam kgc_GaborParam version = 1.00\n"
                 "levels = 1\ndirections = 2\nmaximum = 1\nfactor = 1\nsigma = 6\nprecision = 2\n"
                 "number of cues = 1000\ncue data:\nkbs_FloatArr size = 5 ( 1, 2, 3, 4, 5 )\n"));
  EXPECT_EQ(jets.element(1).coeffArr[1], 4);
  EXPECT_FATAL(jets.element(2));
}

TEST(JetLayout, FindsTheLevelsOfAnExplicitBank) {
  const kgc_GaborParam made = bankOf(3, 4);
  kgc_GaborParam bank;
  // Only the arrays are filled in, so levels, directions and factor must be found from the kernels
  // themselves.
  bank.setSize(12);
  bank.kArr = made.kArr;
  bank.sigmaArr = made.sigmaArr;
  bank.precisionArr = made.precisionArr;
  const kgc_JetLayout layout = kgc_JetLayout::of(bank);
  EXPECT_EQ(layout.levels, 3);
  EXPECT_EQ(layout.directions, 4);
  EXPECT_FLOAT_EQ(layout.factor, 0.7071f);
  kgc_GaborParam again;
  again.init(layout.levels, layout.directions, layout.maximum, layout.factor, layout.sigma,
             layout.precision);
  // Building a bank from the layout gives back the same kernels, so nothing was lost.
  EXPECT_TRUE(again == made);

  again.clear();  // keeps its numbers
  // The block size must be 0 for a bank without kernels, whatever levels and directions it still
  // names.
  EXPECT_EQ(kgc_JetLayout::of(again).blockSize(), 0);
}

}  // namespace
