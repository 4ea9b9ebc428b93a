// Runs a check once for each level of vector code that this processor has.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "kernel/runtime/wide.h"

template <class Check>
void atEveryVectorLevel(const Check& check) {
  const krt_VectorLevel before = krt_vectorLevel;
  for (int32_t level = krt_BASE_LEVEL; level <= krt_processorLevel(); ++level) {
    SCOPED_TRACE("vector level " + std::to_string(level));
    krt_vectorLevel = krt_VectorLevel(level);
    check();
  }
  krt_vectorLevel = before;
}
