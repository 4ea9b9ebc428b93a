// A pre-template travels as a blob, so its binary form guards itself: the number of bytes of its
// fields, these bytes, and their sum.
#pragma once

#include <functional>

#include "kernel/basic/field_io.h"

// Writes or reads `fields` in that form; a wrong sum is fatal. Text holds the plain fields.
void qpt_summedFields(kbs_FieldIo& io, const kbs_ClassId& owner,
                      const std::function<void(kbs_FieldIo&)>& fields);
