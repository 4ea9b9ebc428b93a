/*
 * Fills the sine, cosine and arctangent tables and converts angles, polar numbers and complex
 * numbers to and from streams. The tables hold zeros until initTables has run, so it must come
 * before any sine, cosine or phase of a vector.
 */
#include "kernel/basic/phase.h"

#include <numbers>

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

float kbs_Phase::sines_[512];
float kbs_Phase::cosines_[512];
uint16_t kbs_Phase::arctangents_[16385];

void kbs_Phase::initTables() {
  constexpr double pi = std::numbers::pi;
  for (int k = 0; k < 512; ++k) {
    // A bin spans 128 angle steps, and sin and cos correct linearly from its centre, hence the
    // 0.5. Angle 16384 falls into bin 128 at offset -64.
    sines_[k] = float(std::sin((k + 0.5) * pi / 256));
    cosines_[k] = float(std::cos((k + 0.5) * pi / 256));
  }
  // The last index is included because a ratio of 1 selects it; it holds 8192, an eighth of a
  // turn.
  for (int k = 0; k <= 16384; ++k)
    arctangents_[k] = uint16_t(std::floor(std::atan(k / 16384.0) * 32768 / pi + 0.5));
}

void kbs_initPhaseTables() { kbs_Phase::initTables(); }

ksm_OutStream& kbs_Phase::write(ksm_OutStream& out) const {
  // Taken as signed, angles from half a turn upwards become negative: 49152 is written as -0.5PI.
  const int16_t angle = int16_t(value);
  if (out.isText()) {
    out.writeDouble(angle / 32768.0);
    out.writeText("PI ");
  } else {
    out.writeI16(angle);
  }
  return out;
}

ksm_InStream& kbs_Phase::read(ksm_InStream& in) {
  if (in.isText()) {
    float halfTurns;
    in.readFloat(halfTurns);
    in.expectKeyword("PI");
    // The conversion to 16 bits wraps, so -0.5 and 1.5 both give 49152.
    value = uint16_t(krt_roundToInt32(32768.0f * halfTurns));
  } else {
    in.readU16(value);
  }
  return in;
}

ksm_OutStream& kbs_AbsPhase::write(ksm_OutStream& out) const {
  out.writeFloat(abs);
  if (out.isText()) out.writeText(" exp( ");
  phase.write(out);
  if (out.isText()) out.writeText("i ) ");
  return out;
}

ksm_InStream& kbs_AbsPhase::read(ksm_InStream& in) {
  in.readFloat(abs);
  if (in.isText()) in.expectKeyword("exp( ");
  phase.read(in);
  if (in.isText()) in.expectKeyword("i )");
  return in;
}

ksm_OutStream& kbs_Complex::write(ksm_OutStream& out) const {
  if (out.isText()) out.writeText("( ");
  out.writeFloat(re);
  if (out.isText()) out.writeText(" + i");
  out.writeFloat(im);
  if (out.isText()) out.writeText(" )");
  return out;
}

ksm_InStream& kbs_Complex::read(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("(");
  in.readFloat(re);
  if (in.isText()) in.expectKeyword("+ i");
  in.readFloat(im);
  if (in.isText()) in.expectKeyword(")");
  return in;
}
