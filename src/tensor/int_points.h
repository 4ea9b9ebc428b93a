// Points with integer coordinates, and their arrays. The points are plain values.
#pragma once

#include <concepts>

#include "kernel/runtime/convert.h"
#include "tensor/float2d_vec.h"

class kts_Float2DVecArr;

// setRounded checks only the two ends of this range and rounds up for whatever is neither nearest
// nor down, so a new mode needs a change there too.
enum kts_Rounding : int32_t {
  kts_ROUND_NEAREST = 1,  // halves go up
  kts_ROUND_DOWN = 2,
  kts_ROUND_UP = 3,
};

class kts_Int2DVec {
 public:
  int32_t x = 0;
  int32_t y = 0;

  constexpr kts_Int2DVec() = default;
  constexpr kts_Int2DVec(int32_t px, int32_t py) : x(px), y(py) {}
  inline explicit kts_Int2DVec(const kts_Double2DVec& p);  // defined beside kts_Double2DVec
  template <std::same_as<kts_Float2DVec> Point>  // a template, so that `p = {1, 2}` has one meaning
  kts_Int2DVec& operator=(const Point& p) {      // toward zero, as the constructor
    x = krt_toInt32(p.x);
    y = krt_toInt32(p.y);
    return *this;
  }

  // Sums wrap.
  friend kts_Int2DVec operator+(const kts_Int2DVec& a, const kts_Int2DVec& b) {
    // Unsigned sums are defined on overflow, where signed ones are not: 2147483647 + 1 gives
    // -2147483648.
    return {int32_t(uint32_t(a.x) + uint32_t(b.x)), int32_t(uint32_t(a.y) + uint32_t(b.y))};
  }
  friend kts_Int2DVec operator-(const kts_Int2DVec& a, const kts_Int2DVec& b) {
    return {int32_t(uint32_t(a.x) - uint32_t(b.x)), int32_t(uint32_t(a.y) - uint32_t(b.y))};
  }
  // The sum is complete before it is assigned, so a point may be added to itself.
  kts_Int2DVec& operator+=(const kts_Int2DVec& p) { return *this = *this + p; }
  kts_Int2DVec& operator-=(const kts_Int2DVec& p) { return *this = *this - p; }
  kts_Int2DVec& operator*=(double factor) {  // toward zero
    // The product is formed in double, which holds each int32_t exactly: 7 * 0.5 is 3.5 and gives
    // 3, -7 * 0.5 gives -3.
    x = krt_toInt32(x * factor);
    y = krt_toInt32(y * factor);
    return *this;
  }
  // Exact, unlike the comparison of float points.
  friend bool operator==(const kts_Int2DVec& a, const kts_Int2DVec& b) = default;

  kts_Int2DVec& setRounded(const kts_Float2DVec& p, kts_Rounding mode);
  double sqrNorm() const {  // a 32-bit sum that wraps
    // Wrapping can make the result negative: (50000, 0) gives 2500000000, which becomes
    // -1794967296. With coordinates up to 32767 in magnitude the sum is at most 2147352578 and
    // still fits.
    return int32_t(uint32_t(x) * uint32_t(x) + uint32_t(y) * uint32_t(y));
  }

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2 )"
  ksm_InStream& read(ksm_InStream& in);
};

// Holds, compares and streams its coordinates; it has none of the arithmetic of the plane's point.
class kts_Int3DVec {
 public:
  int32_t x = 0;
  int32_t y = 0;
  int32_t z = 0;

  constexpr kts_Int3DVec() = default;
  constexpr kts_Int3DVec(int32_t px, int32_t py, int32_t pz) : x(px), y(py), z(pz) {}

  friend bool operator==(const kts_Int3DVec& a, const kts_Int3DVec& b) = default;

  const kbs_ClassId& classId() const;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1, 2, 3 )"
  ksm_InStream& read(ksm_InStream& in);
};

template <>
struct kbs_ElementForm<kts_Int2DVec> {
  // The minimum below is two integers of 4 bytes and has to follow the members.
  static constexpr bool raw = true;
  static constexpr uint64_t minBytes = 8;
};
template <>
struct kbs_ElementForm<kts_Int3DVec> {
  // Here three integers of 4 bytes make 12.
  static constexpr bool raw = true;
  static constexpr uint64_t minBytes = 12;
};

// The arrays also read an older form without a class header.
class kts_Int2DVecArr : public kbs_ValueArr<kts_Int2DVecArr, kts_Int2DVec> {
 public:
  kts_Int2DVecArr() = default;
  explicit kts_Int2DVecArr(int32_t size) : kbs_ValueArr(size) {}
  // Defined in the source file, since kts_Float2DVecArr is only declared here.
  kts_Int2DVecArr& operator=(const kts_Float2DVecArr& points);  // toward zero

  ksm_InStream& read(ksm_InStream& in) override;
};

class kts_Int3DVecArr : public kbs_ValueArr<kts_Int3DVecArr, kts_Int3DVec> {
 public:
  kts_Int3DVecArr() = default;
  explicit kts_Int3DVecArr(int32_t size) : kbs_ValueArr(size) {}

  ksm_InStream& read(ksm_InStream& in) override;
};

// Float holds integers exactly only up to 16777216 in magnitude; 16777217 becomes 16777216. It
// stands here because the body needs the complete kts_Int2DVec.
inline kts_Float2DVec::kts_Float2DVec(const kts_Int2DVec& p) : x(float(p.x)), y(float(p.y)) {}
