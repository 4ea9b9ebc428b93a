#include "kernel/runtime/fatal.h"

#ifdef __ANDROID__
#include <android/log.h>
#else
#include <unistd.h>
#endif

void krt_logFatal() {
#ifdef __ANDROID__
  __android_log_print(ANDROID_LOG_ERROR, nullptr, "Idrel Face lib fatal error, exiting...");
#else
  // One write, so that lines of several processes do not mix.
  static const char line[] = "Idrel Face lib fatal error, exiting...\n";
  [[maybe_unused]] ssize_t written = ::write(2, line, sizeof line - 1);
#endif
}
