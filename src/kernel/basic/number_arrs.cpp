/*
 * Fills, converts, sums and reads the arrays of plain numbers. The conversions to double go
 * element by element through convertFrom, and copy picks the right one by the class of its source.
 */
#include "kernel/basic/number_arrs.h"

#include "kernel/basic/float_arr.h"
#include "kernel/basic/int_arr.h"
#include "kernel/basic/near.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kbs_ByteArr, kbs_Object);
KBS_CLASS(kbs_ShortArr, kbs_Object);
KBS_CLASS(kbs_DoubleArr, kbs_Object);
KBS_CLASS(kbs_ComplexArr, kbs_Object);
KBS_CLASS(kbs_AbsPhaseArr, kbs_Object);
KBS_CLASS(kbs_BoolArr, kbs_Object);

int32_t kbs_ShortArr::sum() const {
  // Unsigned addition wraps where signed overflow would be undefined. A value of -1 becomes
  // 0xFFFFFFFF, and adding that takes one away.
  uint32_t sum = 0;
  for (const int16_t value : *this) sum += uint32_t(int32_t(value));
  return int32_t(sum);
}

kbs_Object& kbs_DoubleArr::copy(const kbs_Object& other) {
  // The classes are tried one after the other. Complex elements and those with a phase give their
  // magnitude, so the phase is lost. The last branch demands a kbs_AbsPhaseArr, which makes any
  // other class fatal.
  if (const auto* doubles = kbs_maybe<kbs_DoubleArr>(&other))
    *this = *doubles;
  else if (const auto* floats = kbs_maybe<kbs_FloatArr>(&other))
    *this = *floats;
  else if (const auto* bytes = kbs_maybe<kbs_ByteArr>(&other))
    convertFrom(*bytes, [](uint8_t v) { return double(v); });
  else if (const auto* ints = kbs_maybe<kbs_IntArr>(&other))
    convertFrom(*ints, [](int32_t v) { return double(v); });
  else if (const auto* complexes = kbs_maybe<kbs_ComplexArr>(&other))
    setAbs(*complexes);
  else
    convertFrom(kbs_as<kbs_AbsPhaseArr>(other),
                [](const kbs_AbsPhase& v) { return double(v.abs); });
  return *this;
}

kbs_DoubleArr& kbs_DoubleArr::operator=(const kbs_FloatArr& other) {
  convertFrom(other, [](float v) { return double(v); });
  return *this;
}

void kbs_DoubleArr::setAbs(const kbs_ComplexArr& other) {
  convertFrom(other, [](const kbs_Complex& v) { return double(v.abs()); });
}

void kbs_DoubleArr::setReal(const kbs_ComplexArr& other) {
  convertFrom(other, [](const kbs_Complex& v) { return double(v.re); });
}

bool kbs_DoubleArr::approxEqual(const kbs_DoubleArr& other) const {
  return kts_allNear(*this, other);
}

// A byte that is neither 0 nor 1 must not live in a bool.
ksm_InStream& kbs_BoolArr::read(ksm_InStream& in) {
  // Text goes through the general reader. In binary form this method does the steps itself,
  // header, count, elements, so that each flag passes through readBool instead of being taken over
  // as memory.
  if (in.isText()) return kbs_ValueArr::read(in);
  kbs_Object::read(in);
  setSize(in.readCount(1));
  for (bool& value : *this) in.readBool(value);
  return in;
}
