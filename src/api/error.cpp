#include <idrel/face.h>

#include <cstdio>
#include <cstring>

#include "kernel/runtime/messages.h"

namespace {

char* copyText(const char* text) {
  const size_t size = std::strlen(text) + 1;
  return static_cast<char*>(std::memcpy(new char[size], text, size));
}

// The name, a blank and the formatted text, which is cut where the buffer ends. An argument may be
// the old text, so that goes last.
void formatInto(char*& text, const char* name, const char* format, va_list arguments) {
  constexpr size_t size = 1023;
  char* message = new char[size + 1];
  const size_t head = std::strlen(name) + 1;
  std::memcpy(message, name, head - 1);
  message[head - 1] = ' ';
  if (std::vsnprintf(message + head, size - head, format, arguments) < 0) message[head] = 0;
  delete[] text;
  text = message;
  krt_setLastMessage(text);
}

}  // namespace

void qmx_Error::rawInit() { text_ = copyText(""); }

qmx_Error::qmx_Error() { rawInit(); }

qmx_Error::qmx_Error(const qmx_Error& other) : text_(copyText(other.text_)) {}

qmx_Error::qmx_Error(const char* format, ...) {
  rawInit();
  va_list arguments;
  va_start(arguments, format);
  formatInto(text_, "qmx_Error", format, arguments);
  va_end(arguments);
}

qmx_Error::~qmx_Error() {
  delete[] text_;
  krt_setLastMessage("");
}

qmx_Error& qmx_Error::operator=(const qmx_Error& other) {
  if (this == &other) return *this;
  delete[] text_;
  text_ = copyText(other.text_);
  return *this;
}

const char* qmx_Error::name() const { return "qmx_Error"; }

qmx_Error& qmx_Error::msg(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  formatInto(text_, name(), format, arguments);
  va_end(arguments);
  return *this;
}

qmx_Error& qmx_Error::msg(const char* format, va_list arguments) {
  formatInto(text_, name(), format, arguments);
  return *this;
}

qmx_BoundsError::qmx_BoundsError() = default;
qmx_BoundsError::qmx_BoundsError(const qmx_BoundsError& other) = default;

qmx_BoundsError::qmx_BoundsError(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  msg(format, arguments);
  va_end(arguments);
}

qmx_BoundsError::~qmx_BoundsError() = default;

qmx_BoundsError& qmx_BoundsError::operator=(const qmx_Error& other) {
  qmx_Error::operator=(other);
  return *this;
}

qmx_BoundsError& qmx_BoundsError::operator=(const qmx_BoundsError& other) {
  qmx_Error::operator=(other);
  return *this;
}

const char* qmx_BoundsError::name() const { return "qmx_BoundsError"; }

void qmx_setWarningHandler(qmx_WarningHandler handler) { krt_warningHandler = handler; }
