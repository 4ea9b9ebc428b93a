/*
 * Checks how double vectors and matrices copy from related types, normalize, and pass through
 * their stream forms. Copies from unsuited types must end fatally, and a matrix text must be read
 * both with its header and as bare rows.
 */
#include "kernel/basic/int_arr.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "tensor/complex_vec.h"
#include "tensor/double_mat.h"
#include "tensor/float_mat.h"

namespace {

TEST(DoubleVec, CopiesVectorsOnly) {
  kts_ComplexVec complex;
  complex.append({3, 4});
  kts_DoubleVec vec;
  vec.copy(complex);
  ASSERT_EQ(vec.size(), 1);
  // The complex entry 3 + 4i arrives as its magnitude, the root of 9 + 16.
  EXPECT_EQ(vec[0], 5);
  EXPECT_FATAL(vec.copy(kbs_IntArr()));
  EXPECT_FATAL(vec.copy(kbs_ComplexArr()));
  vec.copy(kts_DoubleVecArr());  // registered as a vector, without elements of its own
  EXPECT_EQ(vec.size(), 0);
}

TEST(DoubleVec, NormalizesAllButZero) {
  // The new vector holds zeros, so this first call would divide by a zero length.
  kts_DoubleVec vec(3);
  vec.normalize();
  EXPECT_EQ(vec[0], 0);
  vec[0] = 3;
  vec[2] = 4;
  vec.normalize();
  EXPECT_DOUBLE_EQ(vec[0], 0.6);
  EXPECT_DOUBLE_EQ(vec[2], 0.8);
}

TEST(DoubleMat, Forms) {
  kts_DoubleMat mat;
  const std::string rows =
      "size = 2 (\nkts_DoubleVec size = 2 ( 1, 2 ), \nkts_DoubleVec size = 2 ( 3, 4 ) )";
  const std::string text = "kts_DoubleMat kts_DoubleVecArr version = 1.00 \n" + rows;
  expectForm(text, mat);
  kts_DoubleMat old;
  readFrom(rows, old);
  EXPECT_TRUE(old == static_cast<const kbs_Object&>(mat));
  EXPECT_EQ(written(old), text);

  kts_DoubleMat shorter = mat;
  shorter.resize(1);
  EXPECT_FALSE(shorter == static_cast<const kbs_Object&>(mat));
  mat.copy(shorter);
  EXPECT_EQ(mat.size(), 1);
  EXPECT_FATAL(mat.copy(kts_DoubleVecArr()));
  EXPECT_FATAL(readFrom("kts_DoubleMat kts_DoubleVecArr version = 1.01 size = 0 ( )", mat));
  // Rows of 2 and 1 elements don't form a rectangle.
  EXPECT_FATAL(
      readFrom("size = 2 ( kts_DoubleVec size = 1 ( 1 ), kts_DoubleVec size = 0 ( ) )", mat));
}

}  // namespace
