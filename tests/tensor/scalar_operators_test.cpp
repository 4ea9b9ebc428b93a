/*
 * Tests two scalar curves: a table with linear interpolation and a logistic function. The tables
 * are read from text, so parsing and evaluation are checked together.
 */
#include "tensor/scalar_operators.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

TEST(LinInterpSclOp, InterpolatesInsideTheTableAndIsConstantOutside) {
  const struct {
    const char* table;
    std::vector<std::pair<float, float>> points;
  } cases[] = {
      {"0", {{3, 0}}},
      {"1 2 --> 7", {{-1, 7}, {9, 7}}},
      {"2 1 --> 5 1 --> 9", {{0, 5}, {1, 9}, {2, 9}}},
      {"3 0 --> 10 1 --> 20 2 --> 40", {{-5, 10}, {0.5f, 15}, {1, 20}, {1.5f, 30}, {7, 40}}},
      {"6 0 --> 0 1 --> 1 2 --> 4 3 --> 9 4 --> 16 5 --> 25", {{2.5f, 6.5f}, {4.5f, 20.5f}}},
  };
  // An empty table maps to 0. Where a knot is repeated, the later value holds from that knot on:
  // the third table gives 9 at 1. In the last one, 2.5 lies halfway between 4 and 9, hence 6.5.
  for (const auto& [table, points] : cases) {
    qop_LinInterpSclOp curve;
    readFrom(std::string("qop_LinInterpSclOp 1.00 size = ") + table, curve);
    for (const auto& [x, y] : points) EXPECT_EQ(curve.map(x), y) << table << " at " << x;
  }
}

TEST(LinInterpSclOp, HasALineForEachEntryAndNeedsAValueForEachKnot) {
  qop_LinInterpSclOp curve;
  expectForm("qop_LinInterpSclOp 1.00\nsize = 2\n0 --> 10\n1.5 --> 20\n", curve);
  // Leaves two knots with one value, which reading must refuse.
  curve.values.setSize(1);
  EXPECT_FATAL(readFrom(written(curve, ksm_BINARY), curve, ksm_BINARY));
}

TEST(LogitSclOp, IsTheLogisticCurveBetweenItsLimits) {
  const qop_LogitSclOp curve(2, 1, -1, 3);
  // The exponent is 2 * 0.25 + 1 = 1.5, and the limits -1 and 3 span 4.
  EXPECT_FLOAT_EQ(curve.map(0.25f), float(-1 + 4 / (1 + std::exp(-1.5))));
  EXPECT_EQ(curve.map(1e30f), 3);
  EXPECT_EQ(curve.map(-1e30f), -1);
}

TEST(LogitSclOp, KeepsTheFieldsThatATextLeavesOut) {
  qop_LogitSclOp curve;
  readFrom("qop_LogitSclOp 1.00 min out = -1", curve);
  EXPECT_EQ(written(curve),
            "qop_LogitSclOp 1.00\nfactor =  1\noffset =  0\nmin out = -1\nmax out = 1\n");
}

}  // namespace
