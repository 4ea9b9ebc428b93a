// Keeps the warnings that the library gives while this lives.
#pragma once

#include <string>
#include <vector>

#include "kernel/runtime/messages.h"

class Warnings {
 public:
  Warnings() {
    texts.clear();
    krt_warningHandler = [](const char* text) { texts.push_back(text); };
  }
  ~Warnings() { krt_warningHandler = nullptr; }

  static inline std::vector<std::string> texts;
};
