/*
 * Exercises float vectors and arrays of them: arithmetic with empty operands, clipped parts,
 * normalizing, conversion from other vector types and streaming. Results are mostly compared as
 * written text, which also reveals the size and the sign of a zero. Array texts with a newer
 * version or an impossible count must end fatally.
 */
#include <gtest/gtest.h>

#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"
#include "support/make_vec.h"
#include "tensor/complex_vec.h"
#include "tensor/double_vec.h"

namespace {

TEST(FloatVec, AnEmptyOperandCountsAsZero) {
  const kts_FloatVec a = makeVec({1, 0, -2}), none;
  EXPECT_EQ(textOf(a + a), "kts_FloatVec size = 3 ( 2, 0, -4 )");
  EXPECT_EQ(textOf(a + none), textOf(a));
  EXPECT_EQ(textOf(none + a), textOf(a));
  EXPECT_EQ(textOf(a - none), textOf(a));
  // The middle element is -0, so the operand is really negated; 0 - 0 would give plain 0.
  EXPECT_EQ(textOf(none - a), "kts_FloatVec size = 3 ( -1, -0, 2 )");
  EXPECT_EQ(textOf(2 * a), "kts_FloatVec size = 3 ( 2, 0, -4 )");
  // Only an empty operand may differ in size.
  EXPECT_FATAL(a + makeVec({1, 2}));
}

TEST(FloatVec, PartsAreClipped) {
  const kts_FloatVec vec = makeVec({10, 11, 12, 13, 14});
  // Each case gives the count first, then the start. A negative start moves to 0 without
  // shortening the count, so {2, -5} still yields two elements; {10, 3} stops at the end with two.
  // A negative count or a start beyond the end yields an empty vector.
  const struct {
    int32_t count, start;
    kts_FloatVec part;
  } cases[] = {
      {2, 1, makeVec({11, 12})},
      {10, 3, makeVec({13, 14})},
      {2, -5, makeVec({10, 11})},
      {-1, 2, {}},
      {3, 9, {}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(textOf(vec.subVec(c.count, c.start)), textOf(c.part)) << c.count << " " << c.start;
}

TEST(FloatVec, NormalizeLeavesZeroAlone) {
  kts_FloatVec vec = makeVec({3, 4}), zero = makeVec({0, 0});
  vec.normalize();
  zero.normalize();
  EXPECT_TRUE(vec.approxEqual(makeVec({0.6f, 0.8f})));
  EXPECT_EQ(textOf(zero), "kts_FloatVec size = 2 ( 0, 0 )");
}

TEST(FloatVec, CopiesTheOtherKindsOfVectors) {
  kts_DoubleVec doubles(1);
  doubles[0] = 2.5;
  kts_ComplexVec complex;
  complex.setSize(1);
  complex[0].re = 3;
  complex[0].im = 4;
  kts_AbsPhaseVec phases;
  phases.setSize(1);
  phases[0].abs = 2;
  EXPECT_EQ(kts_FloatVec(doubles)[0], 2.5f);
  // A complex entry converts to its magnitude, the root of 9 + 16; an entry with phase, below,
  // gives its abs.
  EXPECT_EQ(kts_FloatVec(complex)[0], 5);
  EXPECT_EQ(kts_FloatVec(phases)[0], 2);
  EXPECT_FATAL(kts_FloatVec(kts_FloatMat(1, 1)));
}

TEST(FloatVecArr, WritesAndReadsItsRows) {
  kts_FloatVecArr array(2);
  array[0] = makeVec({1, 2.5f, -3});
  array[1] = makeVec({4});
  EXPECT_EQ(textOf(array),
            "kts_FloatVecArr kts_FloatVecArr version = 1.00 \nsize = 2 (\n"
            "kts_FloatVec size = 3 ( 1, 2.5, -3 ), \nkts_FloatVec size = 1 ( 4 ) )");
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
    ksm_MemOutStream out(mode);
    array.write(out);
    ksm_MemInStream in(out.data(), out.size(), mode);
    kts_FloatVecArr back;
    back.read(in);
    EXPECT_EQ(textOf(back), textOf(array));
    // Reaching the end shows that reading consumed everything that writing produced.
    EXPECT_TRUE(in.eof());
  }
  kts_FloatVecArr shorter(1);
  shorter[0] = array[0];
  // The rows they share are equal, so the count alone must tell them apart.
  EXPECT_FALSE(shorter == static_cast<const kbs_Object&>(array));
}

TEST(FloatVecArr, RefusesNewerVersionsAndImpossibleCounts) {
  kts_FloatVecArr array;
  // An older version is accepted. Among the refused texts below, the one with "=1.00" merely lacks
  // the blank after the equals sign.
  array.readFromString("kts_FloatVecArr kts_FloatVecArr version = 0.50 size = 0 ( )");
  for (const char* text : {"kts_FloatVecArr kts_FloatVecArr version = 1.01 size = 0 ( )",
                           "kts_FloatVecArr kts_FloatVecArr version =1.00 size = 0 ( )",
                           "kts_FloatVecArr kts_FloatVecArr version = 1.00 size = 99999999 ( )",
                           "kts_FloatVecArr kts_FloatVecArr version = 1.00 size = -1 ( )"})
    EXPECT_FATAL(array.readFromString(text)) << text;
  EXPECT_FATAL(array.map(makeVec({1})));
}

}  // namespace
