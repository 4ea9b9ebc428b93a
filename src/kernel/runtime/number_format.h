// Numbers as text without the application's locale: a model written under a decimal comma must
// still be readable.
#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>

constexpr int krt_NUMBER_SIZE = 32;  // room for every number below

// Each returns the end of the characters written; no terminating zero.
template <std::integral Value>
char* krt_formatNumber(char* text, Value value) {
  return std::to_chars(text, text + krt_NUMBER_SIZE, value).ptr;
}
// Like "%g": six significant digits.
inline char* krt_formatNumber(char* text, double value) {
  return std::to_chars(text, text + krt_NUMBER_SIZE, value, std::chars_format::general, 6).ptr;
}
inline char* krt_formatNumber(char* text, float value) {
  return krt_formatNumber(text, double(value));
}
// Like "0X%X".
inline char* krt_formatHex(char* text, uint32_t value) {
  *text++ = '0';
  *text++ = 'X';
  char* end = std::to_chars(text, text + 8, value, 16).ptr;
  for (char* c = text; c < end; ++c)
    if (*c >= 'a') *c -= 'a' - 'A';
  return end;
}
