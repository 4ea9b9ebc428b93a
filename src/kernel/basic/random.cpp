/*
 * Steps the generator by multiplying with 16807 in 64 bits, where the product can't overflow.
 */
#include "kernel/basic/random.h"

#include <cmath>

namespace {
constexpr uint32_t modulus = 2147483647;
}

uint32_t kbs_nextRandom(uint32_t state) {
  // Zero would only ever produce zero.
  if (state == 0) state = 1;
  if (state >= modulus) state = modulus - 1;
  return uint32_t(uint64_t(state) * 16807 % modulus);
}

double kbs_nextRandomUnit(double state) {
  const double number = std::floor(state * double(modulus) + 0.5);
  const bool inside = number >= 0 && number < double(modulus);
  // Fractions out of range, and NaN, pass the modulus, which is then clamped to modulus - 1.
  return kbs_nextRandom(inside ? uint32_t(number) : modulus) / double(modulus);
}
