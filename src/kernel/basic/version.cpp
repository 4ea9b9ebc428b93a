/*
 * Streams a version as one integer in binary and as two numbers around a point in text.
 */
#include "kernel/basic/version.h"

#include <cstdlib>

#include "kernel/basic/string.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

ksm_OutStream& kbs_Version::write(ksm_OutStream& out) const {
  if (out.isText())
    out.writeText(krt_String().format("%i.%02i ", value / 100, value % 100).c_str());
  else
    out.writeI32(value);
  return out;
}

ksm_InStream& kbs_Version::read(ksm_InStream& in) {
  if (!in.isText()) {
    in.readI32(value);
    return in;
  }
  // "1.02" gives 100 * 1 + 2 = 102. A word without a point is fatal, which also keeps the search
  // result from being used as null.
  krt_String word;
  word.readWord(in);
  const char* point = std::strchr(word.c_str(), '.');
  krt_require(point);
  // Unsigned, since the digits of a damaged file may be any.
  value = int32_t(100u * uint32_t(std::atoi(word.c_str())) + uint32_t(std::atoi(point + 1)));
  return in;
}
