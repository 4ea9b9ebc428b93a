#include "kernel/basic/string.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

namespace {

// Appends characters up to one of the ends, which is consumed, or the end of the data. Zero bytes
// are dropped: text read from a memory string ends with one.
template <class IsEnd>
void readTo(ksm_InStream& in, std::string& text, const IsEnd& isEnd) {
  text.clear();
  while (!in.eof()) {
    const char c = char(in.get());
    if (isEnd(c)) return;
    if (c != 0) text += c;
  }
}

// The same, but the end stays in the stream.
template <class IsEnd>
void readBefore(ksm_InStream& in, std::string& text, const IsEnd& isEnd) {
  in.skipWhitespace();
  readTo(in, text, [&](char c) {
    if (!isEnd(c)) return false;
    in.unget();
    return true;
  });
}

}  // namespace

ksm_OutStream& krt_String::write(ksm_OutStream& out) const {
  if (out.isText()) {
    out.writeText("\"");
    out.writeText(c_str());
    out.writeText("\"");
  } else {
    out.writeExact(c_str(), 1, uint64_t(length()) + 1);
  }
  return out;
}

ksm_OutStream& krt_String::writeText(ksm_OutStream& out) const {
  out.writeText(c_str());
  return out;
}

ksm_InStream& krt_String::read(ksm_InStream& in) {
  if (in.isText()) in.expectKeyword("\"");
  const char end = in.isText() ? '"' : 0;
  readTo(in, text_, [=](char c) { return c == end; });
  return in;
}

ksm_InStream& krt_String::readLine(ksm_InStream& in) {
  readTo(in, text_, [](char c) { return c == '\n'; });
  std::erase(text_, '\r');
  return in;
}

ksm_InStream& krt_String::readWord(ksm_InStream& in) {
  readBefore(in, text_, [](char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; });
  return in;
}

ksm_InStream& krt_String::readUntil(ksm_InStream& in, char delimiter) {
  readBefore(in, text_, [=](char c) { return c == delimiter; });
  return in;
}
