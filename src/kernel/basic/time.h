// A point in time.
#pragma once

#include "kernel/basic/string.h"

class kbs_Time {
 public:
  kbs_Time();  // now
  explicit kbs_Time(double secondsSince1970) : seconds(secondsSince1970) {}

  double seconds;  // since 1970-01-01 00:00 UTC

  // Local time as "Wed Jan  6 12:00:00.250 +0h 1999" and a line end; +1h in summer.
  krt_String toString() const;
  void parse(const char* text);

  ksm_OutStream& write(ksm_OutStream& out) const;
  ksm_InStream& read(ksm_InStream& in);
  const kbs_ClassId& classId() const;
};
