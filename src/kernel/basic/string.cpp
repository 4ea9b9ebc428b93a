/*
 * Formats, cuts, replaces and orders strings. format and replaceAll build their result apart and
 * assign it last, so their arguments may point into the string that they change.
 */
#include "kernel/basic/string.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

krt_String& krt_String::format(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  // The measuring pass uses up its argument list, so the writing pass needs a second one.
  va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  std::string text(size_t(std::max(length, 0)) + 1, 0);
  if (length > 0) std::vsnprintf(text.data(), text.size(), format, again);
  va_end(again);
  va_end(arguments);
  // Going through c_str cuts the text at the first zero byte, which a %c could have put there. A
  // failed measurement gives an empty string.
  text_ = text.c_str();
  return *this;
}

krt_String krt_String::mid(int32_t start, int32_t count) const {
  // A start equal to the length is valid and gives an empty string; a count past the end is cut,
  // so mid(1, 10) of "abc" is "bc".
  if (start < 0 || start > length() || count <= 0) return krt_String();
  krt_String part;
  part.text_ = text_.substr(size_t(start), size_t(count));
  return part;
}

krt_String krt_String::lowerCase() const {
  krt_String lower = *this;
  for (char& c : lower.text_)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

krt_String& krt_String::replaceAll(const krt_String& from, const krt_String& to) {
  // An empty pattern would match everywhere without moving the search on.
  if (from.isEmpty()) return *this;
  std::string result;
  size_t done = 0;
  // The search continues behind each match in the old text, so replacing "a" by "aa" ends.
  for (size_t at; (at = text_.find(from.text_, done)) != std::string::npos;) {
    result.append(text_, done, at - done).append(to.text_);
    done = at + from.text_.size();
  }
  text_ = result.append(text_, done);
  return *this;
}

int krt_String::compare(const krt_String& a, const krt_String& b) {
  const int32_t shorter = std::min(a.length(), b.length());
  // The casts fix the order whatever the signedness of char: byte 0xE9 counts as -23 and comes
  // before 'A'.
  for (int32_t i = 0; i < shorter; ++i)
    if (a[i] != b[i])
      return static_cast<signed char>(a[i]) < static_cast<signed char>(b[i]) ? -1 : 1;
  return a.length() == b.length() ? 0 : a.length() < b.length() ? -1 : 1;
}

const kbs_ClassId& kbs_String::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kbs_String");
  return registered;
}
