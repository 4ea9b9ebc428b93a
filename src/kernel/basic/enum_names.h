// The names under which the values of an enumeration stand in model files: the name in text, the
// number in binary.
#pragma once

#include <cstddef>
#include <cstdint>

#include "kernel/basic/string.h"

struct kbs_EnumName {
  int32_t value;
  const char* name;
};

class kbs_EnumNames {
 public:
  // A value's first row is its name; further rows are accepted when reading.
  template <size_t N>
  constexpr explicit kbs_EnumNames(const kbs_EnumName (&rows)[N]) : rows_(rows), count_(N) {}

  const char* name(int32_t value) const;  // fatal for a value without a name
  int32_t value(const char* name) const;  // fatal for an unknown name
  ksm_OutStream& write(ksm_OutStream& out, int32_t value) const;
  ksm_InStream& read(ksm_InStream& in, int32_t& value) const;

 private:
  const kbs_EnumName* rows_;
  size_t count_;
};
