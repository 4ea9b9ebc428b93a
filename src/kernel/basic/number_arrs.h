// The other typed arrays: bytes, shorts, doubles, complex numbers, flags.
#pragma once

#include "kernel/basic/phase.h"
#include "kernel/basic/value_arr.h"

class kbs_ComplexArr;
class kbs_FloatArr;

// Both specialisations stand ahead of the arrays, because a specialisation must be declared before
// the first use that would instantiate the general template.
template <>
struct kbs_ElementForm<kbs_Complex> {
  static constexpr bool raw = true;  // two floats
  static constexpr uint64_t minBytes = 8;
};
template <>
struct kbs_ElementForm<kbs_AbsPhase> {
  static constexpr bool raw = false;
  static constexpr uint64_t minBytes = 6;
};

class kbs_ByteArr : public kbs_ValueArr<kbs_ByteArr, uint8_t> {
 public:
  kbs_ByteArr() = default;
  explicit kbs_ByteArr(int32_t size) : kbs_ValueArr(size) {}

  // The stream form without the class header.
  void writeElements(ksm_OutStream& out) const { kbs_writeElements<uint8_t>(out, *this); }
  // Takes what writeElements wrote. The two belong together, since read expects the class header
  // that is left out here.
  void readElements(ksm_InStream& in) { kbs_readElements<uint8_t>(in, *this); }
};

class kbs_ShortArr : public kbs_ValueArr<kbs_ShortArr, int16_t> {
 public:
  using kbs_Object::operator==;
  // Would hide the comparison with any kbs_Object but for the using line above. The lengths count
  // too: 2 elements never equal 3.
  bool operator==(const kbs_ShortArr& other) const {
    return std::equal(begin(), end(), other.begin(), other.end());
  }
  // For example, 65539 elements of 32767 add up to 2147516413 and come back as -2147450883.
  int32_t sum() const;  // wraps
};

class kbs_DoubleArr : public kbs_ValueArr<kbs_DoubleArr, double> {
 public:
  kbs_DoubleArr() = default;
  explicit kbs_DoubleArr(int32_t size) : kbs_ValueArr(size) {}

  kbs_Object& copy(const kbs_Object& other) override;  // converts the other numeric arrays
  kbs_DoubleArr& operator=(const kbs_FloatArr& other);
  // This is also what copy does with complex numbers; who wants the real parts has to call
  // setReal.
  void setAbs(const kbs_ComplexArr& other);
  void setReal(const kbs_ComplexArr& other);
  // Needs equal sizes, and a difference of at most 0.0001 of the larger magnitude: 10000 is near
  // 10001, but 0 is not near 1e-9.
  bool approxEqual(const kbs_DoubleArr& other) const;
};

class kbs_ComplexArr : public kbs_ValueArr<kbs_ComplexArr, kbs_Complex> {
 public:
  kbs_ComplexArr() = default;
  explicit kbs_ComplexArr(int32_t size) : kbs_ValueArr(size) {}
};

class kbs_AbsPhaseArr : public kbs_ValueArr<kbs_AbsPhaseArr, kbs_AbsPhase> {
 public:
  kbs_AbsPhaseArr() = default;
  explicit kbs_AbsPhaseArr(int32_t size) : kbs_ValueArr(size) {}
};

class kbs_BoolArr : public kbs_ValueArr<kbs_BoolArr, bool> {
 public:
  int32_t count(bool value) const { return int32_t(std::count(begin(), end(), value)); }
  ksm_InStream& read(ksm_InStream& in) override;
};
