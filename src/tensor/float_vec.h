// The float vector of the library: features, projections, rows of matrices, scores.
#pragma once

#include "kernel/basic/float_arr.h"

class kts_FloatVec : public kbs_ObjectImpl<kts_FloatVec, kbs_FloatArr> {
 public:
  kts_FloatVec() = default;
  explicit kts_FloatVec(int32_t size) { setSize(size); }
  explicit kts_FloatVec(const kbs_Object& other) { copy(other); }
  kts_FloatVec& operator=(const kbs_FloatArr& other);

  // Converts double, complex (to magnitudes) and quantised vectors.
  kbs_Object& copy(const kbs_Object& other) override;

  // An empty operand counts as zero; other sizes must agree.
  kts_FloatVec& operator+=(const kts_FloatVec& other);
  kts_FloatVec& operator-=(const kts_FloatVec& other);
  kts_FloatVec& operator*=(float factor);

  kts_FloatVec subVec(int32_t count, int32_t start) const;  // clipped to this vector
  void normalize();  // to unit length; a zero vector stays
};

kts_FloatVec operator+(const kts_FloatVec& a, const kts_FloatVec& b);
kts_FloatVec operator-(const kts_FloatVec& a, const kts_FloatVec& b);
kts_FloatVec operator*(const kts_FloatVec& a, float factor);
kts_FloatVec operator*(float factor, const kts_FloatVec& a);
