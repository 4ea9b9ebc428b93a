// The owned character string of the library. No zero byte stands inside it.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>

#include "kernel/basic/sorted_position.h"
#include "kernel/runtime/class_id.h"

class krt_String {
 public:
  krt_String() = default;
  krt_String(const char* text) : text_(text ? text : "") {}
  krt_String(const char* text, int64_t length) : text_(text, ::strnlen(text, size_t(length))) {}

  const char* c_str() const { return text_.c_str(); }
  int32_t length() const { return int32_t(text_.size()); }
  bool isEmpty() const { return text_.empty(); }
  char operator[](int32_t i) const { return text_[size_t(i)]; }
  friend bool operator==(const krt_String& a, const krt_String& b) { return a.text_ == b.text_; }
  friend bool operator==(const krt_String& a, const char* b) { return a.text_ == b; }

  [[gnu::format(printf, 2, 3)]] krt_String& format(const char* format, ...);
  krt_String mid(int32_t start, int32_t count) const;  // what lies inside the string
  krt_String left(int32_t count) const { return mid(0, count); }
  krt_String lowerCase() const;  // the letters A to Z
  krt_String& replaceAll(const krt_String& from, const krt_String& to);
  krt_String& normalizePath();  // absolute, without "." and ".." components
  krt_String& append(char c) {
    text_ += c;
    return *this;
  }
  friend krt_String operator+(const krt_String& a, const char* b) {
    krt_String sum = a;
    sum.text_ += b;
    return sum;
  }
  friend krt_String operator+(const krt_String& a, const krt_String& b) { return a + b.c_str(); }

  // Bytes are compared as signed values; a shorter beginning comes first.
  static int compare(const krt_String& a, const krt_String& b);

  // "text" in quotes, without escapes, in text mode; the characters and a zero byte in binary.
  ksm_OutStream& write(ksm_OutStream& out) const;
  ksm_OutStream& writeText(ksm_OutStream& out) const;  // the characters alone
  ksm_InStream& read(ksm_InStream& in);
  ksm_InStream& readLine(ksm_InStream& in);  // drops carriage returns, consumes the line feed
  ksm_InStream& readWord(ksm_InStream& in);  // up to white space, which stays
  ksm_InStream& readUntil(ksm_InStream& in, char delimiter);  // the delimiter stays

 protected:
  std::string text_;
};

// The same string as a value inside classes. It is registered, but no stream names its class.
class kbs_String : public krt_String {
 public:
  using krt_String::krt_String;
  kbs_String() = default;
  kbs_String(const krt_String& other) : krt_String(other) {}
  const kbs_ClassId& classId() const;

  // Where `key` stands among sorted entries (the last of equal ones), or where it belongs.
  // `entry(i)` gives the i-th string.
  template <class Entry>
  static int32_t sortedPosition(const krt_String& key, int32_t count, const Entry& entry) {
    const bool descending = count > 0 && compare(entry(count - 1), entry(0)) < 0;
    return kbs_sortedPosition(
        count, [&](int32_t i) { return (descending ? -1 : 1) * compare(entry(i), key); });
  }
};
