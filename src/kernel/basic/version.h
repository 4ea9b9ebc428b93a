// The version number of a class's stream form, times 100.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"

class ksm_InStream;
class ksm_OutStream;

class kbs_Version {
 public:
  kbs_Version() = default;
  explicit kbs_Version(int32_t number) : value(number) {}

  int32_t value = 0;

  // Called on the newest version a reader knows.
  void check(const kbs_Version& read) const { krt_require(read.value <= value); }

  ksm_OutStream& write(ksm_OutStream& out) const;  // text: "1.02 "
  // Text: a word with a point; the digits before and behind it are two numbers, so 2.5 is 205.
  ksm_InStream& read(ksm_InStream& in);
};
