// Skipping, words and keywords. Only what was really read is pushed back, so a failed test at the
// end of the data leaves the stream where it was.
#include <cstring>

#include "kernel/runtime/in_stream.h"

namespace {
bool isBlank(int c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

void pushBack(ksm_InStream& in, int characters) {
  while (characters-- > 0) in.unget();
}

// The number of characters matched; the whole keyword or fewer. All of them stay consumed.
int matchKeyword(ksm_InStream& in, const char* keyword) {
  int matched = 0;
  for (; keyword[matched]; ++matched) {
    if (in.eof()) break;
    if (in.get() != uint8_t(keyword[matched])) {
      in.unget();
      break;
    }
  }
  return matched;
}

// Whether any blanks-skipped keyword follows; consumes it only when asked to.
bool testKeyword(ksm_InStream& in, const char* keyword, bool consume) {
  if (!keyword) return true;
  in.skipBlanks();
  const int matched = matchKeyword(in, keyword);
  const bool follows = keyword[matched] == 0;
  if (!follows || !consume) pushBack(in, matched);
  return follows;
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

bool ksm_InStream::peekKeyword(const char* keyword) { return testKeyword(*this, keyword, false); }

bool ksm_InStream::acceptKeyword(const char* keyword) { return testKeyword(*this, keyword, true); }

void ksm_InStream::expectKeyword(const char* keyword) {
  krt_require(testKeyword(*this, keyword, true));
}
