/*
 * Tests sparse matrices, which store for each row only the stretch between its first and last
 * significant entries, plus the offset where it starts. Results are compared with those of the
 * dense matrix.
 */
#include "tensor/sparse_mat.h"

#include <gtest/gtest.h>

#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "tensor/float_alt.h"

namespace {

TEST(SparseMat, DropsTheZeroEndsOfRows) {
  kts_SparseMat sparse;
  // Entries of 1e-9 are dropped at the ends of a row but kept between larger ones. A row without
  // significant entries gets the width, 5, as its offset.
  sparse.copy(makeMat({{0, 0, 3, 4, 0}, {1e-9f, 2, 1e-9f, 2, 1e-9f}, {0, 0, 0, 0, 0}}));
  EXPECT_EQ(textOf(sparse),
            "kts_SparseMat 1.00\nwidth =    5\nheight =   3\n"
            "vec arr =  kts_FloatVecArr kts_FloatVecArr version = 1.00 \nsize = 3 (\n"
            "kts_FloatVec size = 2 ( 3, 4 ), \nkts_FloatVec size = 3 ( 2, 1e-09, 2 ), \n"
            "kts_FloatVec size = 0 (  ) )\noffs arr = kbs_IntArr size = 3 ( 2, 1, 5 )\n");
  kts_SparseMat back;
  back.readFromString(textOf(sparse).c_str());
  EXPECT_EQ(textOf(back), textOf(sparse));
  kts_FloatMat dense;
  dense.copy(sparse);
  EXPECT_TRUE(dense.approxEqual(makeMat({{0, 0, 3, 4, 0}, {0, 2, 1e-9f, 2, 0}, {0, 0, 0, 0, 0}})));
  EXPECT_FATAL(sparse.copy(makeMat({{1, 2}, {1}})));
  sparse.copy(makeMat({{1e-4f, 1}}));  // small, but it counts
  EXPECT_EQ(sparse.vecArr[0].size(), 2);
}

TEST(SparseMat, MapsLikeTheDenseMatrix) {
  std::mt19937 random(1);
  kts_FloatAlt dense;
  dense.mat = randomMat(60, 21, random);
  dense.vec = randomVec(21, random);
  for (int32_t i = 0; i < 21; ++i) {  // rows of different lengths and places
    // Row 20, for example, loses 20 entries in front and 400 % 35 = 15 at the end, which leaves
    // 25.
    std::fill_n(dense.mat[i].begin(), i, 0.f);
    std::fill_n(dense.mat[i].end() - i * i % 35, i * i % 35, 0.f);
  }
  kts_SparseAlt sparse;
  sparse.copy(dense);
  const kts_FloatVec x = randomVec(60, random);
  EXPECT_EQ(textOf(sparse.map(x)), textOf(dense.map(x)));
  EXPECT_FATAL(sparse.map(makeVec({1})));
  // From offset 59, the entries of the last row would reach past the 60 elements of x.
  sparse.mat.offsArr[20] = 59;
  EXPECT_FATAL(sparse.map(x));
}

}  // namespace
