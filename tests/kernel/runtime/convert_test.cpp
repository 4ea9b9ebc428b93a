/*
 * Checks that rounding goes to the nearest integer, with halves to the even one, on chosen edge
 * values and on random floats compared with nearbyintf.
 */
#include "kernel/runtime/convert.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

TEST(Convert, RoundsToTheNearestInteger) {
  const double infinite = std::numeric_limits<double>::infinity();
  const struct {
    double value;
    int32_t expected;
  } cases[] = {
      {0.5, 0},
      {1.5, 2},
      {-0.5, 0},
      {-1.5, -2},
      {0.49999999999999994, 0},
      {2147483647.4, INT32_MAX},
      {2147483647.5, INT32_MIN},  // out of range, as NaN
      {-2147483648.5, INT32_MIN},
      {-2147483649.0, INT32_MIN},
      {infinite, INT32_MIN},
      {infinite - infinite, INT32_MIN},
  };
  for (const auto& c : cases) EXPECT_EQ(krt_roundToInt32(c.value), c.expected) << c.value;
  std::mt19937 random(1);
  for (int i = 0; i < 100000; ++i) {
    // Dividing by a power of two up to 2^30 gives large whole numbers as well as small fractions.
    const float value = float(int32_t(random())) / float(1 << (random() % 31));
    ASSERT_EQ(krt_roundToInt32(value), krt_toInt32(std::nearbyintf(value))) << value;
  }
}
