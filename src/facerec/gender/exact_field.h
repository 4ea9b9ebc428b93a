// Some labels of the gender features must be followed by their blank.
#pragma once

#include "kernel/basic/field_io.h"

template <class Value>
void qgc_exactField(kbs_FieldIo& io, const char* label, Value& value) {
  io.exactLabel(label);
  io.value(value);
  io.lineEnd();
}
