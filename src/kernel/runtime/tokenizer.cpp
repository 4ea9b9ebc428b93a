// Skipping, words and keywords. Only what was really read is pushed back, so a failed test at the
// end of the data leaves the stream where it was.
#include <cstring>
#include <string_view>

#include "kernel/runtime/in_stream.h"

namespace {
bool isBlank(int c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

void pushBack(ksm_InStream& in, int characters) {
  while (characters-- > 0) in.unget();
}

// Whether the keyword follows after blanks; consumes it only when asked to.
bool testKeyword(ksm_InStream& in, std::string_view keyword, bool consume) {
  if (!keyword.data()) return true;
  in.skipBlanks();
  int matched = 0;
  for (const char c : keyword) {
    if (in.eof() || in.peek() != uint8_t(c)) break;
    in.get();
    ++matched;
  }
  const bool follows = matched == int(keyword.size());
  if (!follows || !consume) pushBack(in, matched);
  return follows;
}

std::string_view viewOf(const char* keyword) {
  return keyword ? std::string_view(keyword) : std::string_view();
}
}  // namespace

ksm_InStream& ksm_InStream::skipWhitespace() {
  while (!eof())
    if (!isBlank(get())) {
      unget();
      break;
    }
  return *this;
}

ksm_InStream& ksm_InStream::skipSpaces() {
  while (!eof()) {
    const int c = get();
    if (c != ' ' && c != '\t') {
      unget();
      break;
    }
  }
  return *this;
}

ksm_InStream& ksm_InStream::skipBlanks() {
  while (!eof()) {
    const int c = get();
    if (c == '#') {
      while (!eof() && get() != '\n') {
      }
    } else if (!isBlank(c)) {
      unget();
      break;
    }
  }
  return *this;
}

void ksm_InStream::readWord(char* buffer, int size, const char* delimiters) {
  if (size == 0) return;
  int length = 0;
  while (length < size - 1 && !eof()) {
    const int c = get();
    if (c != 0 && std::strchr(delimiters, c)) {
      unget();
      break;
    }
    buffer[length++] = char(c);
  }
  buffer[length] = 0;
}

void ksm_InStream::peekWord(char* buffer, int size, const char* delimiters) {
  const int64_t start = tell();
  readWord(buffer, size, delimiters);
  pushBack(*this, int(tell() - start));  // counts zero bytes, which end the visible word
}

bool ksm_InStream::peekKeyword(const char* keyword) { return peekKeyword(viewOf(keyword)); }

bool ksm_InStream::peekKeyword(std::string_view keyword) {
  return testKeyword(*this, keyword, false);
}

bool ksm_InStream::acceptKeyword(const char* keyword) {
  return testKeyword(*this, viewOf(keyword), true);
}

void ksm_InStream::expectKeyword(const char* keyword) { expectKeyword(viewOf(keyword)); }

void ksm_InStream::expectKeyword(std::string_view keyword) {
  krt_require(testKeyword(*this, keyword, true));
}
