// The stream form of points and small matrices: "( 1, 2 )" and "( ( 1, 2 ), ( 3, 4 ) )", in binary
// the bare numbers.
#pragma once

#include "kernel/basic/value_io.h"

template <class... Values>
ksm_OutStream& kts_writeTuple(ksm_OutStream& out, const Values&... values) {
  const char* separator = "( ";
  const auto write = [&](const auto& value) {
    if (out.isText()) out.writeText(separator);
    kbs_writeValue(out, value);
    separator = ", ";
  };
  (write(values), ...);
  if (out.isText()) out.writeText(" )");
  return out;
}

template <class... Values>
ksm_InStream& kts_readTuple(ksm_InStream& in, Values&... values) {
  const char* separator = "(";
  const auto read = [&](auto& value) {
    if (in.isText()) in.expectKeyword(separator);
    kbs_readValue(in, value);
    separator = ",";
  };
  (read(values), ...);
  if (in.isText()) in.expectKeyword(")");
  return in;
}

// One row of a matrix, as an element of the outer tuple.
template <class T, int size>
struct kts_RowIo {
  T* values[size];

  ksm_OutStream& write(ksm_OutStream& out) const {
    if constexpr (size == 2)
      return kts_writeTuple(out, *values[0], *values[1]);
    else
      return kts_writeTuple(out, *values[0], *values[1], *values[2]);
  }
  ksm_InStream& read(ksm_InStream& in) const {
    if constexpr (size == 2)
      return kts_readTuple(in, *values[0], *values[1]);
    else
      return kts_readTuple(in, *values[0], *values[1], *values[2]);
  }
};
