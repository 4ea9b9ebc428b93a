// The one way out of the library when something is wrong: a fixed log line, then the process
// or, when the application asked for it, only the calling thread ends.
#pragma once

#include <pthread.h>

#include <cstdint>

#define IDREL_EXPORT __attribute__((visibility("default")))

// What an application that runs the library on a thread of its own works with: it sets the flag,
// waits on the condition under the lock, and finds 1 in the status after a failure.
IDREL_EXPORT extern pthread_mutex_t idrel_complete_lock;
IDREL_EXPORT extern pthread_cond_t idrel_complete_condition;
IDREL_EXPORT extern int32_t idrel_error_status;
IDREL_EXPORT extern uint8_t throw_handling_thread_and_syncronized;

[[noreturn]] IDREL_EXPORT void AndroidThrowExit();

// Writes the fatal line to the platform's log.
void krt_logFatal();

[[noreturn]] void krt_fatal();

// Guards the border where outside data enters; the code behind it relies on the condition.
inline void krt_require(bool condition) {
  if (!condition) [[unlikely]]
    krt_fatal();
}
