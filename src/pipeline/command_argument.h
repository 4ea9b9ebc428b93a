// The values that the argument of a module's command points to. A null argument is fatal.
#pragma once

#include <array>
#include <cstring>

#include "kernel/runtime/fatal.h"

template <class T>
T kpi_commandArgument(const void* argument) {
  krt_require(argument);
  T value;
  std::memcpy(&value, argument, sizeof value);
  return value;
}

template <class T, size_t count>
std::array<T, count> kpi_commandArguments(const void* argument) {
  return kpi_commandArgument<std::array<T, count>>(argument);
}
