#include "kernel/runtime/messages.h"

#include <cstdio>
#include <cstring>

#include "kernel/runtime/standard_streams.h"

krt_WarningHandler krt_warningHandler = nullptr;

namespace {
char lastMessage[1024];

char* copyText(const char* text) {
  const size_t size = std::strlen(text) + 1;
  return static_cast<char*>(std::memcpy(new char[size], text, size));
}
}  // namespace

void krt_warning(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  krt_vwarning(format, arguments);
  va_end(arguments);
}

void krt_vwarning(const char* format, va_list arguments) {
  char text[1024];
  if (std::vsnprintf(text, 1023, format, arguments) < 0) return;
  if (krt_warningHandler) krt_warningHandler(text);
}

void krt_setLastMessage(const char* text) {
  std::strncpy(lastMessage, text, sizeof lastMessage);
  lastMessage[sizeof lastMessage - 1] = 0;
}

const char* krt_lastMessage() { return lastMessage; }

char* krt_formatMessage(const char* name, const char* format, va_list arguments) {
  va_list again;
  va_copy(again, arguments);
  int length = std::vsnprintf(nullptr, 0, format, arguments);
  const size_t head = std::strlen(name) + 1;
  char* text = new char[head + (length > 0 ? length : 0) + 1];
  std::memcpy(text, name, head - 1);
  text[head - 1] = ' ';
  text[head] = 0;
  if (length > 0) std::vsnprintf(text + head, length + 1, format, again);
  va_end(again);
  return text;
}

krt_Error::krt_Error() : text_(copyText("")) {}

krt_Error::krt_Error(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  text_ = krt_formatMessage("krt_Error", format, arguments);
  va_end(arguments);
  krt_setLastMessage(text_);
}

krt_Error::krt_Error(const krt_Error& other) : text_(copyText(other.text_)) {}

krt_Error::~krt_Error() {
  delete[] text_;
  krt_setLastMessage("");
}

krt_Error& krt_Error::operator=(const krt_Error& other) {
  if (this != &other) {
    delete[] text_;
    text_ = copyText(other.text_);
  }
  return *this;
}

void ksm_init() {
  static bool done = false;
  if (done) return;
  done = true;
  ksm_bindStandardStreams();
}
