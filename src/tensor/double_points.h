// Points and small matrices in double precision. All are plain values.
#pragma once

#include "tensor/float3d_vec.h"
#include "tensor/int_points.h"

class kts_Double2DVec {
 public:
  double x = 0;
  double y = 0;

  constexpr kts_Double2DVec() = default;
  constexpr kts_Double2DVec(double px, double py) : x(px), y(py) {}
  explicit constexpr kts_Double2DVec(const kts_Int2DVec& p) : x(p.x), y(p.y) {}
  explicit constexpr kts_Double2DVec(const kts_Float2DVec& p) : x(p.x), y(p.y) {}
  template <std::same_as<kts_Float2DVec> Point>  // a template, so that `p = {1, 2}` has one meaning
  kts_Double2DVec& operator=(const Point& p) {
    return *this = kts_Double2DVec(p);
  }

  kts_Double2DVec& operator+=(const kts_Double2DVec& p) {
    x += p.x;
    y += p.y;
    return *this;
  }
  kts_Double2DVec& operator*=(double factor) {
    x *= factor;
    y *= factor;
    return *this;
  }
  friend kts_Double2DVec operator+(const kts_Double2DVec& a, const kts_Double2DVec& b) {
    return {a.x + b.x, a.y + b.y};
  }
  friend kts_Double2DVec operator-(const kts_Double2DVec& a, const kts_Double2DVec& b) {
    return {a.x - b.x, a.y - b.y};
  }

  double dot(const kts_Double2DVec& p) const { return x * p.x + y * p.y; }
  double sqrNorm() const { return dot(*this); }
  double norm() const { return std::sqrt(sqrNorm()); }
  kts_Double2DVec& normalize() {  // a zero vector stays
    if (const double length = norm(); length != 0) {
      x /= length;
      y /= length;
    }
    return *this;
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2 )"
  ksm_InStream& read(ksm_InStream& in);
};

class kts_Double3DVec {
 public:
  double x = 0;
  double y = 0;
  double z = 0;

  constexpr kts_Double3DVec() = default;
  constexpr kts_Double3DVec(double px, double py, double pz) : x(px), y(py), z(pz) {}
  explicit constexpr kts_Double3DVec(const kts_Float3DVec& p) : x(p.x), y(p.y), z(p.z) {}

  kts_Double3DVec& operator-=(const kts_Double3DVec& p) {
    x -= p.x;
    y -= p.y;
    z -= p.z;
    return *this;
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2, 3 )"
  ksm_InStream& read(ksm_InStream& in);
};

class kts_Double2DMat {
 public:
  double xx;
  double xy;
  double yx;
  double yy;

  constexpr kts_Double2DMat(double a, double b, double c, double d) : xx(a), xy(b), yx(c), yy(d) {}

  friend kts_Double2DVec operator*(const kts_Double2DMat& m, const kts_Double2DVec& p) {
    return {m.xx * p.x + m.xy * p.y, m.yx * p.x + m.yy * p.y};
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( ( 1, 2 ), ( 3, 4 ) )"
  ksm_InStream& read(ksm_InStream& in);
};

class kts_Double3DMat {
 public:
  double m[3][3] = {};

  friend bool operator==(const kts_Double3DMat& a, const kts_Double3DMat& b) {
    for (int i = 0; i < 9; ++i)
      if (!kts_near(a.m[i / 3][i % 3], b.m[i / 3][i % 3])) return false;
    return true;
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 9 ) )"
  ksm_InStream& read(ksm_InStream& in);
};

inline kts_Float2DVec::kts_Float2DVec(const kts_Double2DVec& p) : x(float(p.x)), y(float(p.y)) {}
inline kts_Float3DVec::kts_Float3DVec(const kts_Double3DVec& p)
    : x(float(p.x)), y(float(p.y)), z(float(p.z)) {}
inline kts_Int2DVec::kts_Int2DVec(const kts_Double2DVec& p)
    : x(krt_toInt32(p.x)), y(krt_toInt32(p.y)) {}
