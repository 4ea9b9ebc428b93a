/*
 * Formats a test's messages in a fixed buffer and hands them to a stream, standard output unless
 * it is replaced.
 */
#include "kernel/basic/test.h"

#include <cstdarg>
#include <cstdio>

#include "kernel/runtime/object_class.h"
#include "kernel/runtime/standard_streams.h"

KBS_ABSTRACT_CLASS(kbs_Test, kbs_Object);

kbs_Test::kbs_Test() : logStream_(&ksm_stdOut) {}

void kbs_Test::log(const char* format, ...) {
  if (!logStream_) return;
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  // Longer text is cut without an error: vsnprintf returns the full length then, and only a
  // negative result drops the message.
  const int length = std::vsnprintf(text, 1023, format, arguments);
  va_end(arguments);
  if (length < 0) return;
  logStream_->writeText(text);
  ksm_flush(*logStream_);
}

bool kbs_Test::operator==(const kbs_Object& other) const {
  return other.isKindOf(kbs_Test::descriptor());
}

void kbs_Test::fields(kbs_FieldIo& io) { io.bareVersion(100); }
