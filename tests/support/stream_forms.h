// Text forms and round trips, the same for objects and for values without a class header.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"

template <class T>
std::string written(const T& value, int32_t mode = ksm_TEXT) {
  ksm_MemOutStream out(mode);
  value.write(out);
  return {reinterpret_cast<const char*>(out.data()), size_t(out.size())};
}

template <class T>
void readFrom(const std::string& data, T& value, int32_t mode = ksm_TEXT) {
  ksm_MemInStream in(data.data(), data.size(), mode);
  value.read(in);
}

// Reads the text into `value`, which must write it again, and must do the same in binary.
template <class T>
void expectForm(const std::string& text, T& value) {
  readFrom(text, value);
  EXPECT_EQ(written(value), text);
  const std::string binary = written(value, ksm_BINARY);
  readFrom(binary, value, ksm_BINARY);
  EXPECT_EQ(written(value), text);
  EXPECT_EQ(written(value, ksm_BINARY), binary);
}
