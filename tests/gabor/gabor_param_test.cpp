/*
 * Tests how a bank of Gabor kernels is laid out, compared and checked. Banks come from init with
 * levels and directions, or are read from text that lists each kernel. Both must tell whether wave
 * vectors shrink from kernel to kernel, and both must refuse numbers that no kernels can be made
 * from.
 */
#include "gabor/gabor_param.h"

#include <gtest/gtest.h>

#include "kernel/basic/string.h"
#include "support/expect_fatal.h"

namespace {

kgc_GaborParam bankOf(int32_t levels, int32_t directions, double maximum = 1.4,
                      double factor = 0.8333, double sigma = 4.63, double precision = 6) {
  kgc_GaborParam bank;
  bank.init(levels, directions, maximum, factor, sigma, precision);
  return bank;
}

// A format with two gaps: the y of the last wave vector, and the count and values of the
// precisions. The lengths before the last are 1, 1 and 0.5.
const char* explicitBank =
    "kgc_GaborParam kgc_GaborParam version = 1.00\n"
    "k arr = kts_Float2DVecArr size = 4 ( (1, 0), (0, 1), (0.5, 0), (0, %s) )\n"
    "sigma arr = kbs_FloatArr size = 4 ( 6, 6, 6, 6 )\n"
    "precision arr = kbs_FloatArr size = %s\n";

kgc_GaborParam read(const char* lastK, const char* precisions) {
  char text[400];
  std::snprintf(text, sizeof text, explicitBank, lastK, precisions);
  kgc_GaborParam bank;
  bank.readFromString(kbs_String(text));
  return bank;
}

TEST(GaborParam, LaysOutLevelsAndDirections) {
  const kgc_GaborParam bank = bankOf(4, 8);
  ASSERT_EQ(bank.kernelCount(), 32);
  // Kernel 9 is level 1, direction 1, as 9 = 1 * 8 + 1. Directions share half a turn, so a step is
  // pi / 8.
  EXPECT_NEAR(bank.absKArr[9], 1.4 * 0.8333, 1e-6);
  EXPECT_NEAR(std::atan2(bank.kArr[9].y, bank.kArr[9].x), 3.14159265 / 8, 1e-6);
  EXPECT_TRUE(bank.decreasing);
  // Equal lengths still count as decreasing; only growth doesn't.
  EXPECT_TRUE(bankOf(2, 2, 1, 1.0).decreasing);
  EXPECT_FALSE(bankOf(2, 2, 1, 1.2).decreasing);
  // Levels past the end are held at the kernel count: level 5 starts at 32, not 40.
  for (int32_t level = 0; level < 6; ++level)
    EXPECT_EQ(bank.levelStart(level), std::min(level, 4) * 8);
  for (int32_t count = 0; count < 6; ++count)
    EXPECT_EQ(bank.levelStartFromEnd(count), std::max(4 - count, 0) * 8);
}

TEST(GaborParam, ComparesUpToTheLastDigits) {
  const kgc_GaborParam bank = bankOf(2, 3);
  EXPECT_TRUE(bank == bankOf(2, 3, 1.4001));
  EXPECT_FALSE(bank == bankOf(2, 3, 1.41));
  EXPECT_FALSE(bank == bankOf(3, 2));
  const kgc_GaborParam wider = bankOf(2, 3, 1.4, 0.8333, 4.63, 7);
  EXPECT_FALSE(bank == wider);
  // equalKernels leaves the precision out, which == includes.
  EXPECT_TRUE(bank.equalKernels(wider));
}

TEST(GaborParam, TellsWhetherAnExplicitBankGoesFromFineToCoarse) {
  const char* precisions = "4 ( 2, 2, 2, 2 )";
  EXPECT_TRUE(read("0.5", precisions).decreasing);
  EXPECT_TRUE(read("0", precisions).decreasing);
  EXPECT_FALSE(read("0.501", precisions).decreasing);
}

TEST(GaborParam, RefusesWhatNoKernelCanBeMadeFrom) {
  read("0.5", "4 ( 2, 2, 2, 2 )").requireEnvelopes();
  EXPECT_FATAL(read("0.5", "3 ( 2, 2, 2 )").requireEnvelopes());
  // The product is 4, so checking the product alone would let it through.
  EXPECT_FATAL(bankOf(-2, -2));
  EXPECT_EQ(bankOf(16, 16).kernelCount(), 256);
  EXPECT_FATAL(bankOf(1, 257));
  // In 32 bits this product wraps to 0 and would pass the limit of 256.
  EXPECT_FATAL(bankOf(0x40c00000, 0x40000000));
}

}  // namespace
