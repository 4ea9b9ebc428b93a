// A field whose label must stand in the text with all its blanks and tabs.
#pragma once

#include "kernel/basic/field_io.h"

template <class Value>
void kbs_exactField(kbs_FieldIo& io, const char* label, Value& value) {
  io.exactLabel(label);
  io.value(value);
  io.lineEnd();
}
