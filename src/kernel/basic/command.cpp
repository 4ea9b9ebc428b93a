#include "kernel/basic/command.h"

namespace {
bool isBlank(char c) { return c == ' ' || c == '\t'; }
bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isPunctuation(char c) {
  return (c >= 33 && c <= 47) || (c >= 58 && c <= 64) || (c >= 91 && c <= 94);
}
}  // namespace

kbs_Command::kbs_Command(const krt_String& text) : text_(text), position_(skipBlanks(0)) {}

int32_t kbs_Command::skipBlanks(int32_t position) const {
  while (position < text_.length() && isBlank(text_[position])) ++position;
  return position;
}

int32_t kbs_Command::tokenEnd(int32_t start) const {
  const int32_t length = text_.length();
  if (start >= length) return start;
  const char first = text_[start];
  const auto end = [&](auto endsAt) {
    int32_t i = start + 1;
    while (i < length && !endsAt(text_[i])) ++i;
    return i;
  };
  if (first == '#') return start;
  if (first == '"') return std::min(end([](char c) { return c == '"'; }) + 1, length);
  if (first == '(' || first == ')' || first == ';') return start + 1;
  if (isDigit(first))
    return end([](char c) { return isBlank(c) || (isPunctuation(c) && c != '.'); });
  if (isPunctuation(first)) return end([](char c) { return !isPunctuation(c) || c == '#'; });
  return end([](char c) { return isBlank(c) || isPunctuation(c); });
}

kbs_String kbs_Command::peekToken(int32_t n) const {
  kbs_Command ahead = *this;
  while (--n > 0) ahead.nextToken();
  return ahead.nextToken();
}

kbs_String kbs_Command::nextToken() {
  const int32_t start = position_;
  const int32_t end = tokenEnd(start);
  position_ = end > start ? skipBlanks(end) : start;
  return text_.mid(start, end - start);
}

const kbs_ClassId& kbs_Command::classId() const {
  static const kbs_ClassId& registered = kbs_classByName("kbs_Command");
  return registered;
}
