#include "tensor/symmetric_eigen.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/make_vec.h"

namespace {

void expectDecomposed(const kts_FloatMat& x, float tolerance) {
  kts_FloatMat u, w;
  kts_FloatVec sigma;
  kst_svd(x, u, sigma, w);
  const int32_t n = x.width();
  ASSERT_EQ(sigma.size(), n);
  ASSERT_EQ(w.height(), n);
  kts_FloatMat scaled = u;
  for (kts_FloatVec& row : scaled)
    for (int32_t j = 0; j < n; ++j) row[j] *= sigma[j];
  EXPECT_LT(largestDifference(scaled * w.transposed(), x), tolerance);
  EXPECT_LT(largestDifference(w.transposed() * w, identity(n)), 1e-4f);
  for (int32_t j = 0; j + 1 < n; ++j) EXPECT_GE(sigma[j], sigma[j + 1] * 0.999f);
}

TEST(Svd, TakesKnownMatricesApart) {
  kts_FloatMat u, w;
  kts_FloatVec sigma;
  kst_svd(makeMat({{1, 0, 0}, {0, 3, 0}, {0, 0, 2}}), u, sigma, w);
  for (int32_t i = 0; i < 3; ++i) EXPECT_NEAR(sigma[i], 3 - i, 1e-5);
  EXPECT_NEAR(std::fabs(w[1][0]), 1, 1e-6);
  EXPECT_NEAR(std::fabs(w[2][1]), 1, 1e-6);
  kst_svd(makeMat({{-3}}), u, sigma, w);
  EXPECT_EQ(sigma[0], 3);
  EXPECT_EQ(u[0][0] * w[0][0], -1);
  kst_svd({}, u, sigma, w);
  EXPECT_EQ(sigma.size(), 0);
}

TEST(Svd, MultipliesBack) {
  expectDecomposed(identity(3), 1e-5f);
  expectDecomposed(identity(12), 1e-5f);
  expectDecomposed(makeMat({{1, 0, 0}, {0, 1, 0}, {0, 0, 0}}), 1e-5f);  // repeated, and one missing
  expectDecomposed(makeMat({{0, 0}, {0, 0}}), 1e-5f);
  expectDecomposed(makeMat({{1, 2, 3}, {2, 4, 6}, {-1, -2, -3}}), 1e-4f);
  std::mt19937 random(1);
  for (const int32_t width : {2, 3, 3, 3, 5, 8, 20})
    for (const int32_t height : {2, 3, 8, 30})
      expectDecomposed(randomMat(width, height, random), 1e-3f);
}

TEST(SymEigen, GivesThePartAskedFor) {
  std::mt19937 random(5);
  const kts_FloatMat x = randomMat(6, 9, random);
  const kts_FloatMat a = x.transposed() * x;
  kts_FloatMat work = a, w;
  kts_FloatVec all;
  kst_symEigen(work, all, w, 0, -1, 0);
  kts_FloatVec some;
  work = a;
  kst_symEigen(work, some, w, 1, 3, 0);
  ASSERT_EQ(some.size(), 3);
  for (int32_t i = 0; i < 3; ++i) {
    EXPECT_NEAR(some[i], all[i + 1], 1e-4);
    const kts_FloatVec image = a * w[i];
    for (int32_t k = 0; k < 6; ++k) EXPECT_NEAR(image[k], some[i] * w[i][k], 1e-4);
  }
}

}  // namespace
