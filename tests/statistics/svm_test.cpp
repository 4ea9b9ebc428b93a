/*
 * Checks kernel values, their stream forms and the score that kst_SVM builds from them. A kernel
 * relates two vectors, by a dot product or a distance. The machine adds up its coefficients times
 * the relations of the input to its stored vectors and subtracts the threshold. Expected values
 * are computed here in double precision or by hand.
 */
#include "statistics/svm.h"

#include <gtest/gtest.h>

#include <cmath>

#include "statistics/kernels.h"
#include "statistics/svm_train.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"

namespace {

kst_GaussianKernel gaussian(float sigma) {
  kst_GaussianKernel kernel;
  kernel.setSigma(sigma);
  return kernel;
}

kst_FermiKernel fermi(float threshold, float factor) {
  kst_FermiKernel kernel;
  kernel.threshold = threshold;
  kernel.factor = factor;
  return kernel;
}

TEST(Kernels, Values) {
  const kts_FloatVec x = makeVec({1, 2, 3});
  const kts_FloatVec y = makeVec({4, 5, 6});
  EXPECT_EQ(kst_IdentityKernel().relation(x, y), 32);
  EXPECT_EQ(kst_IdentityKernel().selfRelation(x), 14);
  EXPECT_TRUE(kst_IdentityKernel().isLinear());
  EXPECT_FALSE(fermi(0, 1).isLinear());
  EXPECT_FALSE(gaussian(1).isLinear());
  EXPECT_EQ(gaussian(1).relation(x, x), 1);
  EXPECT_EQ(gaussian(0.1f).selfRelation(x), 1);
  // The dot product is 32, equal to the threshold, so the curve stands at its middle. A factor of
  // 0 flattens it to 0.5 everywhere. With a threshold of 30 the exponent is 32 - 30 = 2.
  EXPECT_EQ(fermi(32, 1).relation(x, y), 0.5f);
  EXPECT_EQ(fermi(1, 0).relation(x, y), 0.5f);
  EXPECT_NEAR(fermi(30, 1).relation(x, y), 1 / (1 + std::exp(-2.0)), 1e-6);
  EXPECT_FATAL(kst_IdentityKernel().relation(x, makeVec({1, 2})));
}

// The Gaussian is interpolated between table entries, an eighth apart in the exponent.
TEST(Kernels, GaussianFollowsTheExponential) {
  for (const float sigma : {0.5f, 1.0f, 3.0f})
    for (float distance = 0; distance < 12; distance += 0.013f) {
      const float exponent = distance * distance / (sigma * sigma);
      const float value = gaussian(sigma).relation(makeVec({1, distance}), makeVec({1, 0}));
      // The table ends at 79 eighths. From there on the kernel gives exactly 0, where the true
      // value is about 5e-5.
      EXPECT_NEAR(value, exponent * 8 < 79 ? std::exp(-exponent) : 0, 0.003) << distance;
    }
  const kts_FloatVec zero = makeVec({0});
  // The square of 3.2 is 10.24, or 81.9 eighths, just past the table. The larger ones check that
  // huge, infinite and undefined distances do not reach the table lookup.
  for (const float distance : {3.2f, 1e4f, 1e10f, 1e30f, INFINITY, NAN})
    EXPECT_EQ(gaussian(1).relation(makeVec({distance}), zero), 0) << distance;
  // The last stretch before the end of the table, where exp(-78.9 / 8) is about 5.2e-5.
  EXPECT_NEAR(gaussian(1).relation(makeVec({std::sqrt(78.9f / 8)}), zero), 5.2e-5, 1e-6);
}

// Many relations at once are the same numbers as one after the other.
TEST(Kernels, TogetherAsAlone) {
  std::mt19937 random(3);
  const kts_FloatVec x = randomVec(21, random) * 0.3f;
  const kts_FloatMat ys = randomMat(23, 37, random) * 0.3f;
  const auto check = [&](const kts_ScalarRelation& kernel) {
    float together[37];
    kernel.relations(x, ys.data(), 37, together);
    // Exact equality is asked for, so both ways must round alike. No block size above 1 divides
    // 37, so working in blocks leaves a rest to handle.
    for (int i = 0; i < 37; ++i) EXPECT_EQ(together[i], kernel.relation(x, ys[i]));
  };
  check(kst_IdentityKernel());
  check(gaussian(2));
  check(fermi(0.5f, 2));
}

TEST(Kernels, StreamForms) {
  kst_IdentityKernel identity;
  expectForm("kst_IdentityKernel 1.00\n", identity);
  kst_FermiKernel curve;
  expectForm("kst_FermiKernel 1.00\nthreshold = 0.5\nfactor =    3\n", curve);
  kst_GaussianKernel gauss;
  expectForm("kst_GaussianKernel 1.00\nsigma = 2\n", gauss);
  EXPECT_NEAR(gauss.relation(makeVec({1}), makeVec({0})), std::exp(-0.25), 1e-5);
  // The square of 1e-30 is too small for a float and becomes 0, so it must be refused just like a
  // sigma of 0.
  for (const char* sigma : {"0", "nan", "1e-30"})
    EXPECT_FATAL(readFrom("kst_GaussianKernel 1.00\nsigma = " + std::string(sigma), gauss))
        << sigma;
}

TEST(SVM, ScoreIsTheWeightedSumOfRelations) {
  std::mt19937 random(5);
  kst_SVM machine;
  machine.thr = 0.25f;
  // Without vectors the sum is empty and minus the threshold is left.
  EXPECT_EQ(machine.map(makeVec({1})), -0.25f);
  const kts_FloatVec x = randomVec(11, random) * 0.5f;
  machine.vecArr.setSize(19);
  for (kts_FloatVec& vec : machine.vecArr) vec = randomVec(11, random) * 0.5f;
  machine.cffArr = randomVec(19, random);

  double dots = -0.25, gauss = -0.25;
  for (int i = 0; i < 19; ++i) {
    double dot = 0, distance = 0;
    for (int j = 0; j < 11; ++j) {
      dot += double(x[j]) * machine.vecArr[i][j];
      distance += std::pow(double(x[j]) - machine.vecArr[i][j], 2);
    }
    dots += machine.cffArr[i] * dot;
    gauss += machine.cffArr[i] * std::exp(-distance / 9);
  }
  // An empty kernel reference counts as the plain dot product, so setting the identity kernel next
  // must not change the score.
  EXPECT_NEAR(machine.map(x), dots, 1e-5);
  machine.kernelRef.setClone(kst_IdentityKernel());
  EXPECT_NEAR(machine.map(x), dots, 1e-5);
  machine.kernelRef.setClone(gaussian(3));
  // The wider tolerance allows for the interpolated Gaussian, whose error adds up over 19 vectors.
  EXPECT_NEAR(machine.map(x), gauss, 0.02);

  kst_SVM copy = machine;
  // So narrow a Gaussian relates these vectors by 0, which leaves minus the threshold. The
  // unchanged score of the first machine shows that the copy has a kernel of its own.
  copy.kernelRef.as<kst_GaussianKernel>().setSigma(0.001f);
  EXPECT_EQ(copy.map(x), -0.25f);
  EXPECT_NEAR(machine.map(x), gauss, 0.02);

  // A reference can hold any object, so one that is no kernel is noticed when the score is
  // computed.
  machine.kernelRef.setClone(kst_SVM());
  EXPECT_FATAL(machine.map(x));
  machine.kernelRef.clear();
  EXPECT_FATAL(machine.map(randomVec(12, random)));
  // Leaves 18 coefficients for 19 vectors.
  machine.cffArr.resize(18);
  EXPECT_FATAL(machine.map(x));
  machine.clear();
  EXPECT_EQ(machine.map(x), 0);
}

TEST(SVM, StreamForms) {
  kst_SVM machine;
  expectForm(
      "kst_SVM 1.00\n"
      "vec arr =    kts_FloatVecArr kts_FloatVecArr version = 1.00 \n"
      "size = 1 (\nkts_FloatVec size = 2 ( 1, 2 ) )\n"
      "cff arr =    kbs_FloatArr size = 1 ( 0.5 )\n"
      "thr =        0.25\n"
      "kernel ref = kbs_ObjectRef to kst_IdentityKernel 1.00\n\n",
      machine);
  // 0.5 * (1 * 2 + 2 * 2) - 0.25 = 2.75.
  EXPECT_EQ(machine.map(makeVec({2, 2})), 2.75f);
  machine.kernelRef.clear();
  EXPECT_EQ(machine.map(makeVec({2, 2})), 2.75f);

  kst_SVMTrainParam param;
  expectForm(
      "kst_SVMTrainParam 1.00\nsmb = 3.40282e+38\ntol = 0.001\neps = 1e-06\n"
      "cache matrix = true\nmax iterations = -1\n",
      param);
  kst_SVMTrainData data;
  data.trainParam = param;
  data.clsArr.append(1);
  data.thr = 3;
  kst_SVMTrainData back;
  readFrom(written(data), back);
  EXPECT_EQ(back.thr, 3);
  back.clear();
  EXPECT_EQ(back.clsArr.size(), 0);
  EXPECT_EQ(back.thr, 0);
  // Clearing puts the parameters back to their defaults, and caching is on by default.
  EXPECT_TRUE(back.trainParam.cacheMatrix);
}

}  // namespace
