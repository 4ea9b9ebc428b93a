// Writing, editing and reading the texts of models, for tests and benchmarks.
#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/mem_in_stream.h"

// For example, "kbs_IntArr" with the values 1 and 2 gives "kbs_IntArr size = 2 ( 1, 2 )". The
// values are printed by the stream, so floats are rounded to its default six digits.
template <class T>
std::string arrayText(const char* className, const std::vector<T>& values) {
  std::ostringstream text;
  text << className << " size = " << values.size() << " ( ";
  for (size_t i = 0; i < values.size(); ++i) text << (i > 0 ? ", " : "") << values[i];
  return text.str() + " )";
}

inline std::string collectionText(const std::vector<std::string>& objects) {
  std::string text = "kbs_ObjectArr size = " + std::to_string(objects.size()) + "\n";
  for (const std::string& object : objects) text += object + "\n";
  return text;
}

// Replaces the first occurrence. There must be one.
inline std::string replaced(std::string text, const std::string& from, const std::string& to) {
  // If the text isn't found, replace throws std::out_of_range, so an edit that no longer matches
  // can't pass unnoticed as an unchanged text.
  return text.replace(text.find(from), from.size(), to);
}

inline kbs_ObjectRef objectFrom(const std::string& text) {
  ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
  kbs_ObjectRef object;
  object.read(in);
  return object;
}
