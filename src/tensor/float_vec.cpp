/*
 * Converts other kinds of vectors to floats and does the elementwise arithmetic. The free
 * operators copy an operand and leave the work to the compound ones, so sums and differences share
 * one rule for empty operands and one fatal check on sizes. copy picks the conversion by the class
 * of its argument.
 */
#include "tensor/float_vec.h"

#include <cmath>

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/compact_vec.h"
#include "tensor/complex_vec.h"
#include "tensor/double_vec.h"
#include "tensor/vec_utils.h"

KBS_CLASS(kts_FloatVec, kbs_FloatArr);

kts_FloatVec& kts_FloatVec::operator=(const kbs_FloatArr& other) {
  kbs_FloatArr::operator=(other);
  return *this;
}

// Complex and magnitude-phase vectors both leave only their magnitudes, so the phases are lost.
kbs_Object& kts_FloatVec::copy(const kbs_Object& other) {
  if (const auto* doubles = kbs_maybe<kts_DoubleVec>(&other))
    kbs_FloatArr::operator=(*doubles);
  else if (const auto* complex = kbs_maybe<kts_ComplexVec>(&other))
    setAbs(*complex);
  else if (const auto* phases = kbs_maybe<kts_AbsPhaseVec>(&other))
    convertFrom(*phases, [](const kbs_AbsPhase& v) { return v.abs; });
  else if (const auto* compact = kbs_maybe<kts_CompactVec>(&other))
    compact->toFloatVec(*this);
  else
    *this = kbs_as<kts_FloatVec>(other);
  return *this;
}

kts_FloatVec& kts_FloatVec::operator+=(const kts_FloatVec& other) {
  if (other.size() == 0) return *this;
  // Zero plus the other is the other, so an empty vector takes over its size as well.
  if (size() == 0) return *this = other;
  krt_require(size() == other.size());
  for (int32_t i = 0; i < size(); ++i) (*this)[i] += other[i];
  return *this;
}

kts_FloatVec& kts_FloatVec::operator-=(const kts_FloatVec& other) {
  if (other.size() == 0) return *this;
  if (size() == 0) {
    // Zero less the other is its negative: an empty vector minus (1, -2) becomes (-1, 2).
    convertFrom(other, [](float v) { return -v; });
    return *this;
  }
  krt_require(size() == other.size());
  for (int32_t i = 0; i < size(); ++i) (*this)[i] -= other[i];
  return *this;
}

kts_FloatVec& kts_FloatVec::operator*=(float factor) {
  for (float& v : *this) v *= factor;
  return *this;
}

kts_FloatVec kts_FloatVec::subVec(int32_t count, int32_t start) const {
  // The start is clamped first, so that size() - start, the upper bound for the count, cannot be
  // negative. Of 5 elements, count 4 from start 3 gives the last 2; start 9 becomes 5 and gives an
  // empty vector.
  start = std::clamp(start, 0, size());
  kts_FloatVec part(std::clamp(count, 0, size() - start));
  std::copy_n(begin() + start, part.size(), part.begin());
  return part;
}

void kts_FloatVec::normalize() {
  const float length = kts_length(*this);
  if (length != 0) *this *= 1 / length;
}

kts_FloatVec operator+(const kts_FloatVec& a, const kts_FloatVec& b) {
  kts_FloatVec sum = a;
  sum += b;
  return sum;
}

kts_FloatVec operator-(const kts_FloatVec& a, const kts_FloatVec& b) {
  kts_FloatVec difference = a;
  difference -= b;
  return difference;
}

kts_FloatVec operator*(const kts_FloatVec& a, float factor) {
  kts_FloatVec product = a;
  product *= factor;
  return product;
}

kts_FloatVec operator*(float factor, const kts_FloatVec& a) { return a * factor; }
