/*
 * Tests float matrices, and the affine map built from a matrix and a vector, against results that
 * can be worked out independently. Random matrices come from generators with fixed seeds and are
 * judged by residuals, such as a matrix times its inverse minus the identity, while small literal
 * matrices pin down exact values and edge cases. Success flags are preset to the opposite of the
 * expected outcome where a test must prove that the call wrote them. Misfitting operands and texts
 * have to end fatally.
 */
#include <gtest/gtest.h>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "support/vector_levels.h"
#include "tensor/double_mat.h"
#include "tensor/float_alt.h"

namespace {

// The fast paths must give the bits of the plain sums, also at their edges.
TEST(FloatMat, ProductsAreThePlainSums) {
  // The generator is seeded inside the callback, so each run of it starts from the same state.
  atEveryVectorLevel([] {
    std::mt19937 random(1);
    // Each entry is depth, width, height. Sizes such as 7, 33 and 65 leave a remainder for blocks
    // of 2, 4, 8 or more elements.
    const int32_t sizes[][3] = {{1, 1, 1}, {3, 5, 2}, {7, 33, 9}, {40, 64, 65}, {100, 31, 17}};
    for (const auto& [depth, width, height] : sizes) {
      // The width comes first: a is depth wide and b is depth high, which is what the product
      // needs.
      const kts_FloatMat a = randomMat(depth, height, random), b = randomMat(width, depth, random);
      const kts_FloatVec x = randomVec(depth, random);
      const kts_FloatMat product = a * b;
      const kts_FloatVec mapped = a.map(x);
      ASSERT_EQ(product.width(), width);
      ASSERT_EQ(product.height(), height);
      for (int32_t i = 0; i < height; ++i) {
        // The comparison is exact, so a fast path that adds in another order can fail here through
        // rounding alone.
        EXPECT_EQ(mapped[i], kbs_dotProductFloat(a[i].data(), x.data(), depth));
        for (int32_t j = 0; j < width; ++j)
          EXPECT_EQ(product[i][j], kbs_dotProductFloat(a[i].data(), b.column(j).data(), depth));
      }
    }
    // An empty right operand is accepted although the left one is 3 wide; the result keeps the
    // left height of 2 and has no columns.
    const kts_FloatMat none = kts_FloatMat(3, 2) * kts_FloatMat();
    EXPECT_EQ(none.width(), 0);
    EXPECT_EQ(none.height(), 2);
  });
}

TEST(FloatMat, InverseAndSolve) {
  std::mt19937 random(2);
  for (const int32_t n : {1, 2, 5, 20, 50}) {
    const kts_FloatMat a = randomMat(n, n, random);
    const kts_FloatVec b = randomVec(n, random);
    bool ok = false;
    EXPECT_LT(largestDifference(a * a.inverse(&ok), identity(n)), 1e-3f) << n;
    EXPECT_TRUE(ok);
    // Cleared again so that solve has to report its own success.
    ok = false;
    const kts_FloatVec rest = a * a.solve(b, &ok) - b;
    EXPECT_TRUE(ok);
    for (const float v : rest) EXPECT_NEAR(v, 0, 1e-3) << n;
  }
  bool ok = false;
  // The zero in the upper left corner can't serve as a pivot, so elimination has to exchange rows.
  const kts_FloatMat swapped = makeMat({{0, 2}, {3, 0}}).inverse(&ok);
  EXPECT_TRUE(ok && swapped.approxEqual(makeMat({{0, 1 / 3.f}, {0.5f, 0}})));
  // Inverting an empty matrix gives an empty matrix and leaves the flag true.
  EXPECT_EQ(kts_FloatMat().inverse(&ok).height(), 0);
  EXPECT_TRUE(ok);
}

TEST(FloatMat, ASingularMatrixIsReportedAndKept) {
  // The first matrix is all zero; in the second, the lower row is twice the upper one. The flag
  // starts as true, so false must come from the call, and invert must leave its matrix as it was.
  for (kts_FloatMat mat : {makeMat({{0, 0}, {0, 0}}), makeMat({{1, 2}, {2, 4}})}) {
    const kts_FloatMat before = mat;
    bool ok = true;
    mat.invert(&ok);
    EXPECT_FALSE(ok);
    EXPECT_TRUE(mat.approxEqual(before));
    ok = true;
    mat.solve(makeVec({1, 1}), &ok);
    EXPECT_FALSE(ok);
  }
  // Without a flag to report to, the inverse of the zero matrix comes back as the identity.
  EXPECT_TRUE(makeMat({{0, 0}, {0, 0}}).inverse().approxEqual(identity(2)));
}

TEST(FloatMat, OperandsMustReachFarEnough) {
  const kts_FloatMat a = makeMat({{1, 2}, {3, 4}});
  EXPECT_FATAL(a * makeVec({1}));
  EXPECT_FATAL(a * makeMat({{1, 2}}));
  EXPECT_FATAL(a + makeMat({{1, 2}}));
  EXPECT_FATAL(a.column(2));
  EXPECT_FATAL(makeMat({{1, 2}}).inverse());
  EXPECT_FATAL(a.solve(makeVec({1})));
  // Row 1 gives 3 * 1 + 4 * 1 = 7; the surplus 9 is ignored.
  EXPECT_EQ((a * makeVec({1, 1, 9}))[1], 7);  // a longer one is allowed
}

TEST(FloatMat, ReadsBothFormsAndOnlyRectangles) {
  const kts_FloatMat mat = makeMat({{1, 2.5f}, {-3, 4}});
  kts_FloatMat back;
  back.readFromString(textOf(mat).c_str());
  EXPECT_EQ(textOf(back), textOf(mat));
  back.readFromString("size = 1 ( kts_FloatVec size = 2 ( 1, 2 ) )");
  EXPECT_TRUE(back.approxEqual(makeMat({{1, 2}})));
  EXPECT_FATAL(
      back.readFromString("size = 2 ( kts_FloatVec size = 2 ( 1, 2 ), kts_FloatVec size = "
                          "1 ( 1 ) )"));

  ksm_MemOutStream out(ksm_BINARY);
  mat.write(out);
  ksm_MemInStream in(out.data(), out.size(), ksm_BINARY);
  back.read(in);
  EXPECT_TRUE(back.approxEqual(mat));
  const int32_t header = 10;  // with the version
  // The same bytes without their first 10 must also be readable as a matrix.
  ksm_MemInStream bare(out.data() + header, out.size() - header, ksm_BINARY);
  kts_FloatMat old;
  old.read(bare);
  EXPECT_TRUE(old.approxEqual(mat));

  kts_DoubleMat doubles;
  doubles.setSize(1);
  doubles[0].copy(mat[0]);
  back.copy(doubles);
  EXPECT_TRUE(back.approxEqual(makeMat({{1, 2.5f}})));
}

TEST(FloatMat, TriangularFactors) {
  std::mt19937 random(3);
  for (const int32_t n : {1, 2, 6, 25}) {
    const kts_FloatMat r = randomMat(n, n, random);
    // A matrix times its own transpose is symmetric and has no negative eigenvalues; adding n on
    // the diagonal makes it positive definite, as the Cholesky factor requires.
    const kts_FloatMat a = r * r.transposed() + identity(n) * float(n);
    bool ok = true;
    const kts_FloatMat l = a.cholesky(&ok);
    const kts_FloatMat u = l.transposed();
    EXPECT_LT(largestDifference(l * u, a), 1e-4f * float(n)) << n;
    EXPECT_LT(largestDifference(l * l.lowerInverse(&ok), identity(n)), 1e-5f) << n;
    EXPECT_LT(largestDifference(u * u.upperInverse(&ok), identity(n)), 1e-5f) << n;
    EXPECT_TRUE(ok);
    const kts_FloatVec b = randomVec(n, random);
    // backSubstitute solves u * x = b, so multiplying by u again must give back b.
    const kts_FloatVec rest = u * u.backSubstitute(b) - b;
    for (const float v : rest) EXPECT_NEAR(v, 0, 1e-4) << n;
  }
}

// On success, cholesky and upperInverse leave the flag as they found it, so a caller must set it
// to true beforehand; lowerInverse overwrites it. On failure all three clear it.
TEST(FloatMat, OnlyTheLowerInverseSetsTheFlagTrue) {
  const kts_FloatMat regular = makeMat({{4, 0}, {0, 5}}), tiny = makeMat({{1e-9f, 0}, {0, 1}});
  for (const bool before : {false, true}) {
    bool ok = before;
    regular.cholesky(&ok);
    regular.upperInverse(&ok);
    EXPECT_EQ(ok, before);
    regular.lowerInverse(&ok);
    EXPECT_TRUE(ok);
  }
  // A diagonal entry of 1e-9 counts as singular, yet the quotient 1e9 is still delivered along
  // with the false flag.
  bool ok = true;
  EXPECT_FLOAT_EQ(tiny.lowerInverse(&ok)[0][0], 1e9f);
  EXPECT_FALSE(ok);
  ok = true;
  tiny.upperInverse(&ok);
  EXPECT_FALSE(ok);
  ok = true;
  // The last diagonal entry is the root of 1 - 2 * 2 = -3, hence NaN.
  EXPECT_TRUE(std::isnan(makeMat({{1, 2}, {2, 1}}).cholesky(&ok)[1][1]));
  EXPECT_FALSE(ok);
}

TEST(FloatMat, HouseholderReflectsAColumn) {
  kts_FloatMat a = makeMat({{3}, {4}}), u, w;
  a.householder(0, 0, u, w);
  // The column (3, 4) has length 5 and is to become (-5, 0). The reflection vector is (3 + 5, 4) =
  // (8, 4), stored in u divided by 40, and w is its product with the column, 8 * 3 + 4 * 4 = 40.
  // Subtracting u * w gives 3 - 8 = -5 and 4 - 4 = 0.
  EXPECT_TRUE(u.approxEqual(makeMat({{0.2f}, {0.1f}})));
  EXPECT_TRUE(w.approxEqual(makeMat({{40}})));
  EXPECT_NEAR(a[0][0], -5, 1e-6);
  EXPECT_NEAR(a[1][0], 0, 1e-6);

  std::mt19937 random(4);
  const kts_FloatMat before = randomMat(4, 6, random);
  kts_FloatMat after = before;
  // The arguments are column, then row: column 1 is cleared below row 2, which is rows 3 to 5.
  after.householder(1, 2, u, w);
  for (int32_t i = 3; i < 6; ++i) EXPECT_NEAR(after[i][1], 0, 1e-5);
  // A reflection keeps all products of columns.
  EXPECT_LT(largestDifference(before.transposed() * before, after.transposed() * after), 1e-4f);

  // Emptied first, so that the check below shows that a column of zeros yields no reflection
  // vector.
  u = kts_FloatMat();
  kts_FloatMat zero = makeMat({{1, 0}, {2, 0}});
  zero.householder(1, 0, u, w);
  EXPECT_EQ(u.height(), 0);
  EXPECT_FATAL(zero.householder(2, 0, u, w));
}

TEST(FloatAlt, MapsAndStreams) {
  // The map is mat * x + vec, where an empty part counts as absent: with no matrix the result is
  // vec alone, and with the identity it is (1 + 5, 2 + 6).
  kts_FloatAlt alt;
  EXPECT_EQ(alt.map(makeVec({1, 2})).size(), 0);
  alt.vec = makeVec({5, 6});
  EXPECT_EQ(textOf(alt.map(makeVec({1, 2}))), textOf(alt.vec));
  alt.mat = identity(2);
  EXPECT_EQ(textOf(alt.map(makeVec({1, 2}))), "kts_FloatVec size = 2 ( 6, 8 )");
  kts_FloatVec inPlace = makeVec({1, 2});
  // Input and output are the same object, so the input must not be overwritten while it is still
  // needed.
  alt.map(inPlace, inPlace);
  EXPECT_EQ(textOf(inPlace), "kts_FloatVec size = 2 ( 6, 8 )");

  const std::string text =
      "kts_FloatAlt 1.00\nmat = kts_FloatMat kts_FloatVecArr version = 1.00 \nsize = 2 (\n"
      "kts_FloatVec size = 2 ( 1, 0 ), \nkts_FloatVec size = 2 ( 0, 1 ) )\n"
      "vec = kts_FloatVec size = 2 ( 5, 6 )\n";
  EXPECT_EQ(textOf(alt), text);
  kts_FloatAlt back;
  back.readFromString(text.c_str());
  EXPECT_TRUE(back == static_cast<const kbs_Object&>(alt));
  // One element of vec, then one of mat, is changed on its own, which shows that the comparison
  // looks at both parts.
  back.vec[0] = 7;
  EXPECT_FALSE(back == static_cast<const kbs_Object&>(alt));
  back.vec = alt.vec;
  back.mat[1][0] = 7;
  EXPECT_FALSE(back == static_cast<const kbs_Object&>(alt));
  EXPECT_FATAL(
      back.readFromString("kts_FloatAlt 1.006 mat = size = 0 ( ) vec = kts_FloatVec size = "
                          "0 ( )"));
}

}  // namespace
