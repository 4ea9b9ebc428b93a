// Angles as 16-bit numbers that wrap by themselves (65536 is a full turn), with table-based
// arctangent, sine and cosine, and the complex numbers that use them.
#pragma once

#include <cmath>
#include <cstdint>

#include "kernel/runtime/convert.h"

class ksm_InStream;
class ksm_OutStream;
struct kbs_Complex;

class kbs_Phase {
 public:
  kbs_Phase() = default;
  explicit constexpr kbs_Phase(uint16_t angle) : value(angle) {}
  inline kbs_Phase(float x, float y);  // of the vector (x, y); 0 for (0, 0) and for NaN
  inline explicit kbs_Phase(const kbs_Complex& c);

  uint16_t value = 0;

  float sin() const {
    const int bin = value >> 7;
    const float offset = float((value & 127) - 64);
    return float(sines_[bin] + double(offset * cosines_[bin]) * unit_);
  }
  float cos() const {
    const int bin = value >> 7;
    const float offset = float((value & 127) - 64);
    return float(cosines_[bin] - double(offset * sines_[bin]) * unit_);
  }

  bool operator==(const kbs_Phase&) const = default;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "0.5PI "
  ksm_InStream& read(ksm_InStream& in);

  static void initTables();  // once, when the kernel starts

 private:
  // The phase of a ratio of 0 to 1, an eighth of a turn.
  static uint16_t octant(float ratio) { return arctangents_[krt_roundToInt32(ratio * 16384.0f)]; }

  static constexpr double unit_ = 9.587379924285257e-05;  // pi / 32768
  static float sines_[512];                               // at the centres of 512 bins
  static float cosines_[512];
  static uint16_t arctangents_[16385];
};

struct kbs_AbsPhase {
  float abs = 0;
  kbs_Phase phase;

  bool operator==(const kbs_AbsPhase&) const = default;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "2 exp( 0.5PI i ) "; binary: 6 bytes
  ksm_InStream& read(ksm_InStream& in);
};

struct kbs_Complex {
  float re = 0;
  float im = 0;

  kbs_Complex() = default;
  constexpr kbs_Complex(float real, float imaginary) : re(real), im(imaginary) {}
  explicit kbs_Complex(const kbs_AbsPhase& a)
      : re(a.abs * a.phase.cos()), im(a.abs * a.phase.sin()) {}

  // The magnitude, computed in double and rounded to float.
  float abs() const { return float(std::sqrt(double(re) * double(re) + double(im) * double(im))); }

  bool operator==(const kbs_Complex&) const = default;
  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "( 1 + i-2 )"
  ksm_InStream& read(ksm_InStream& in);
};

inline kbs_Phase::kbs_Phase(float x, float y) {
  const float ax = std::fabs(x);
  const float ay = std::fabs(y);
  if (!(ax + ay > 0)) return;  // the origin, or NaN
  // Both infinite count as equal.
  const bool diagonal = ax == ay;
  if (x >= 0 && y < 0)
    value = ax <= ay ? 49152 + octant(diagonal ? 1 : ax / ay) : 65536 - octant(ay / ax);
  else if (x >= 0)
    value = ax > ay ? octant(ay / ax) : 16384 - octant(diagonal ? 1 : ax / ay);
  else if (y < 0)
    value = ax <= ay ? 49152 - octant(diagonal ? 1 : ax / ay) : 32768 + octant(ay / ax);
  else
    value = ax > ay ? 32768 - octant(ay / ax) : 16384 + octant(diagonal ? 1 : ax / ay);
}

inline kbs_Phase::kbs_Phase(const kbs_Complex& c) : kbs_Phase(c.re, c.im) {}
