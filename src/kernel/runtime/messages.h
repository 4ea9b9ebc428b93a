// The two message channels that do not stop anything: the newest error text, and warnings.
#pragma once

#include <cstdarg>

using krt_WarningHandler = void (*)(const char* text);
extern krt_WarningHandler krt_warningHandler;  // null: warnings are dropped

[[gnu::format(printf, 1, 2)]] void krt_warning(const char* format, ...);
void krt_vwarning(const char* format, va_list arguments);

void krt_setLastMessage(const char* text);  // keeps the first 1023 characters
const char* krt_lastMessage();

// Formats behind a name and one blank into a new[] array that holds the whole message; only the
// name and the blank when the format fails.
char* krt_formatMessage(const char* name, const char* format, va_list arguments);

// An error text. Making one with a message sets the newest message, destroying any clears it.
class krt_Error {
 public:
  krt_Error();
  [[gnu::format(printf, 2, 3)]] explicit krt_Error(const char* format, ...);
  krt_Error(const krt_Error& other);
  virtual ~krt_Error();
  krt_Error& operator=(const krt_Error& other);
  virtual const char* name() const { return "krt_Error"; }
  const char* text() const { return text_; }

 private:
  char* text_;
};

void ksm_init();  // once: binds the standard streams
