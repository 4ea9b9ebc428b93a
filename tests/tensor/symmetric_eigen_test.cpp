#include "tensor/symmetric_eigen.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/make_vec.h"

namespace {

// The product alone comes out right for any orthogonal w. The columns of u are at right angles only
// for the singular vectors, and of length 1 only for the singular values.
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
  const kts_FloatMat products = u.transposed() * u;
  for (int32_t i = 0; i < n; ++i)
    for (int32_t j = 0; j < n; ++j)  // rounding errors are all that is left of the smallest values
      if (std::min(sigma[i], sigma[j]) > sigma[0] / 100) {
        EXPECT_NEAR(products[i][j], i == j, 1e-3) << i << " " << j;
      }
  for (int32_t j = 0; j + 1 < n; ++j) EXPECT_GE(sigma[j], sigma[j + 1] * 0.999f);
}

// The covariance of a mirror-symmetric face with its turned copy.
kts_FloatMat symmetricFace() {
  return makeMat({{27547.3574f, 16010.5781f, 604.802734f},
                  {-3873.96582f, 62870.4766f, 3969.97632f},
                  {1988.94507f, -11648.4209f, 4445.81592f}});
}

TEST(Svd, TakesKnownMatricesApart) {
  kts_FloatMat u, w;
  kts_FloatVec sigma;
  kst_svd(makeMat({{1, 0, 0}, {0, 3, 0}, {0, 0, 2}}), u, sigma, w);
  for (int32_t i = 0; i < 3; ++i) EXPECT_NEAR(sigma[i], 3 - i, 1e-5);
  EXPECT_NEAR(std::fabs(w[1][0]), 1, 1e-6);
  EXPECT_NEAR(std::fabs(w[2][1]), 1, 1e-6);
  // The first pivot of the inverse iteration vanishes, as for many symmetric faces.
  kst_svd(symmetricFace(), u, sigma, w);
  EXPECT_NEAR(sigma[0], 66054, 1);
  EXPECT_NEAR(sigma[1], 27737, 1);
  EXPECT_NEAR(sigma[2], 5091, 1);
  // A shallow face: its depth is small, but not nothing.
  kst_svd(makeMat({{37464.9922f, 21360.0723f, 942.920654f},
                   {-2745.37183f, 133781.016f, 4945.69727f},
                   {-13333.0234f, 32473.9766f, 1631.19299f}}),
          u, sigma, w);
  EXPECT_NEAR(sigma[2], 440, 5);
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
  expectDecomposed(symmetricFace(), 0.1f);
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
