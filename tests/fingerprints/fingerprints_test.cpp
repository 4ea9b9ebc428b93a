// The numbers on which everything else rests. Other folders add theirs in their own tests.
#include "support/fingerprints.h"

#include <gtest/gtest.h>

#include "kernel/basic/dot_product.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/phase.h"
#include "kernel/basic/random.h"
#include "kernel/basic/string.h"
#include "kernel/basic/value_objs.h"

namespace {

// Each call starts from the same state, so a shorter array equals the beginning of a longer one,
// and the fingerprints do not depend on the order of the tests.
kbs_FloatArr randomFloats(int32_t size) {
  kbs_FloatArr values(size);
  double state = 0.5;
  for (float& value : values) {
    state = kbs_nextRandomUnit(state);
    value = float(state - 0.5);
  }
  return values;
}

TEST(Fingerprints, RandomNumbers) {
  uint32_t state = 1;
  for (int i = 0; i < 10000; ++i) state = kbs_nextRandom(state);
  EXPECT_EQ(state, 1043618065u);  // the published check value of this generator
  const kbs_FloatArr values = randomFloats(1000);
  expectBits("kernel random floats", values.data(), values.size());
}

TEST(Fingerprints, Phases) {
  std::vector<uint16_t> angles;
  std::vector<float> waves;
  // The grid has 41 x 41 points and includes x = y = 0, where no angle is defined, so the result
  // chosen there is fixed as well.
  for (int y = -20; y <= 20; ++y)
    for (int x = -20; x <= 20; ++x) {
      const kbs_Phase phase(float(x) * 0.37f, float(y));
      angles.push_back(phase.value);
      waves.push_back(phase.sin());
      waves.push_back(phase.cos());
    }
  expectBits("kernel phase angles", angles.data(), int64_t(angles.size()));
  expectBits("kernel phase sines and cosines", waves.data(), int64_t(waves.size()));
}

TEST(Fingerprints, Sorting) {
  kbs_FloatArr values = randomFloats(999);
  // Rounding down leaves about a hundred different values among 999. The index arrays therefore
  // also record the order in which equal values come out.
  for (float& value : values) value = std::floor(value * 100);  // with many ties
  kbs_FloatArr sorted;
  const kbs_IntArr ascending = sorted.sortIndexed(values, kbs_ASCENDING);
  const kbs_IntArr descending = sorted.sortIndexed(values, kbs_DESCENDING);
  expectBits("kernel sort, ascending order", ascending.data(), ascending.size());
  expectBits("kernel sort, descending order", descending.data(), descending.size());
}

TEST(Fingerprints, DotProducts) {
  const kbs_FloatArr values = randomFloats(1003);
  std::vector<double> doubles(values.begin(), values.end());
  std::vector<float> floatSums;
  std::vector<double> doubleSums;
  // Lengths run from 0 to 999 in odd steps, which leaves varied remainders for code that sums in
  // blocks. The second operand starts 3 later, so the highest index read is 1001, within the 1003
  // values.
  for (int32_t n = 0; n < 1000; n += 37) {
    floatSums.push_back(kbs_dotProductFloat(values.data(), values.data() + 3, n));
    doubleSums.push_back(kbs_dotProductDouble(doubles.data(), doubles.data() + 3, n));
  }
  expectBits("kernel dot products, float", floatSums.data(), int64_t(floatSums.size()));
  expectBits("kernel dot products, double", doubleSums.data(), int64_t(doubleSums.size()));
}

TEST(Fingerprints, NumbersReadFromText) {
  std::vector<double> values;
  // These include the limits of normal floats, more digits than a double holds, and 1e23, which
  // lies exactly midway between two doubles and so tests the rounding.
  for (const char* text : {"0.1", "-3.14159", "1.17549e-38", "3.40282e+38", "0.333333", "1e-05",
                           "123456.789", "2.71828182845904523536", "1e23"}) {
    kbs_DoubleObj number;
    number.readFromString(krt_String("kbs_DoubleObj ") + text);
    values.push_back(number.value);
  }
  expectBits("kernel numbers from text", values.data(), int64_t(values.size()));
}

}  // namespace
