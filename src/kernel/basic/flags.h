// A word of 32 flags.
#pragma once

#include <cstdint>

class ksm_InStream;
class ksm_OutStream;

class kbs_Flags {
 public:
  kbs_Flags() = default;
  kbs_Flags(uint32_t flags) : word(flags) {}

  uint32_t word = 0;

  bool bit(int32_t index) const { return word >> (index & 31) & 1; }
  void setBit(int32_t index, bool on) { setBits(1u << (index & 31), on); }
  uint32_t setBits(uint32_t mask, bool on) { return word = on ? word | mask : word & ~mask; }

  ksm_OutStream& write(ksm_OutStream& out) const;  // text: 0X80000000
  ksm_InStream& read(ksm_InStream& in);
};
