// The version line of the tracker classes.
#pragma once

#include "kernel/basic/field_io.h"
#include "kernel/runtime/class_id.h"

// It is written with the name of the class, and read with or without.
inline int32_t qtr_version(kbs_FieldIo& io, const kbs_ClassId& owner, int32_t newest) {
  return io.follows(owner.name) ? io.version(newest) : io.bareVersion(newest);
}

// The same for the classes whose binary form of version 100 had the number twice.
inline int32_t qtr_versionOnceRepeated(kbs_FieldIo& io, const kbs_ClassId& owner, int32_t newest) {
  const int32_t version = qtr_version(io, owner, newest);
  if (version <= 100 && !io.isText()) io.version(newest);
  return version;
}
