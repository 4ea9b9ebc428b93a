// A point or vector of space. A plain value, like its twin of the plane.
#pragma once

#include "tensor/float2d_vec.h"

class kts_Double3DVec;

class kts_Float3DVec {
 public:
  float x = 0;
  float y = 0;
  float z = 0;

  constexpr kts_Float3DVec() = default;
  constexpr kts_Float3DVec(float px, float py, float pz) : x(px), y(py), z(pz) {}
  // z keeps its initialiser, so the point lies in the plane z = 0.
  explicit constexpr kts_Float3DVec(const kts_Float2DVec& p) : x(p.x), y(p.y) {}
  inline explicit kts_Float3DVec(const kts_Double3DVec& p);  // defined beside kts_Double3DVec

  kts_Float3DVec& operator+=(const kts_Float3DVec& p) {
    x += p.x;
    y += p.y;
    z += p.z;
    return *this;
  }
  kts_Float3DVec& operator-=(const kts_Float3DVec& p) {
    x -= p.x;
    y -= p.y;
    z -= p.z;
    return *this;
  }
  // The factor is a copy, so scaling by an own coordinate, as in v *= v.x, uses the old value for
  // all three.
  kts_Float3DVec& operator*=(float factor) {
    x *= factor;
    y *= factor;
    z *= factor;
    return *this;
  }
  friend kts_Float3DVec operator+(const kts_Float3DVec& a, const kts_Float3DVec& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
  }
  friend kts_Float3DVec operator-(const kts_Float3DVec& a, const kts_Float3DVec& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend float operator*(const kts_Float3DVec& a, const kts_Float3DVec& b) {  // dot product
    return a.x * b.x + a.y * b.y + a.z * b.z;
  }
  // The order of the operands sets the sign: (1, 0, 0) with (0, 1, 0) gives (0, 0, 1), swapped it
  // gives (0, 0, -1).
  static kts_Float3DVec cross(const kts_Float3DVec& a, const kts_Float3DVec& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
  }
  // Up to the last few digits; 0 equals only 0.
  friend bool operator==(const kts_Float3DVec& a, const kts_Float3DVec& b) {
    return kts_near(a.x, b.x) && kts_near(a.y, b.y) && kts_near(a.z, b.z);
  }

  // The sum is formed from floats and widened only on return, so the double carries no more than
  // float precision.
  double sqrNorm() const { return x * x + y * y + z * z; }
  double norm() const { return std::sqrt(sqrNorm()); }
  kts_Float3DVec& normalize() {  // a zero vector stays
    const float length = float(norm());
    // Multiplies by one reciprocal: (3, 0, 4) has length 5 and becomes about (0.6, 0, 0.8).
    return length == 0 ? *this : *this *= 1 / length;
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2, 3 )"
  ksm_InStream& read(ksm_InStream& in);
};

template <>
struct kbs_ElementForm<kts_Float3DVec> {
  // The minimum below is three floats of 4 bytes and has to follow the members.
  static constexpr bool raw = true;
  static constexpr uint64_t minBytes = 12;
};

// Drops z. It stands here because the body needs the complete kts_Float3DVec.
inline kts_Float2DVec::kts_Float2DVec(const kts_Float3DVec& p) : x(p.x), y(p.y) {}
