// A point or vector of the plane. A plain value: no class header in streams, no reference count.
#pragma once

#include <cmath>

#include "kernel/basic/near.h"
#include "kernel/basic/value_arr.h"

class kbs_ClassId;
class kts_Double2DVec;
class kts_Float3DVec;
class kts_Int2DVec;

class kts_Float2DVec {
 public:
  float x = 0;
  float y = 0;

  constexpr kts_Float2DVec() = default;
  constexpr kts_Float2DVec(float px, float py) : x(px), y(py) {}
  // Each is defined beside the other type.
  inline explicit kts_Float2DVec(const kts_Int2DVec& p);
  inline explicit kts_Float2DVec(const kts_Double2DVec& p);
  inline explicit kts_Float2DVec(const kts_Float3DVec& p);  // without z
  // A template, so that `p = {1, 2}` has one meaning.
  template <class Point>
    requires std::is_same_v<Point, kts_Int2DVec> || std::is_same_v<Point, kts_Float3DVec>
  kts_Float2DVec& operator=(const Point& p) {
    return *this = kts_Float2DVec(p);
  }

  kts_Float2DVec& operator+=(const kts_Float2DVec& p) {
    x += p.x;
    y += p.y;
    return *this;
  }
  kts_Float2DVec& operator-=(const kts_Float2DVec& p) {
    x -= p.x;
    y -= p.y;
    return *this;
  }
  kts_Float2DVec& operator*=(float factor) {
    x *= factor;
    y *= factor;
    return *this;
  }
  friend kts_Float2DVec operator+(const kts_Float2DVec& a, const kts_Float2DVec& b) {
    return {a.x + b.x, a.y + b.y};
  }
  friend kts_Float2DVec operator-(const kts_Float2DVec& a, const kts_Float2DVec& b) {
    return {a.x - b.x, a.y - b.y};
  }
  friend float operator*(const kts_Float2DVec& a, const kts_Float2DVec& b) {  // dot product
    return a.x * b.x + a.y * b.y;
  }
  // Up to the last few digits; 0 equals only 0.
  friend bool operator==(const kts_Float2DVec& a, const kts_Float2DVec& b) {
    return kts_near(a.x, b.x) && kts_near(a.y, b.y);
  }

  double sqrNorm() const { return x * x + y * y; }
  double norm() const { return std::sqrt(sqrNorm()); }
  kts_Float2DVec& normalize() {  // a zero vector stays
    const double length = norm();
    return length == 0 ? *this : *this *= float(1 / length);
  }
  // From this vector to the other, -pi to pi, positive from x to y.
  float angle(const kts_Float2DVec& other) const;

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2 )"
  ksm_InStream& read(ksm_InStream& in);
};

template <>
struct kbs_ElementForm<kts_Float2DVec> {
  static constexpr bool raw = true;
  static constexpr uint64_t minBytes = 8;
};
