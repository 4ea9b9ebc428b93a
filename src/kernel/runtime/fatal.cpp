/*
 * Ends the process or only the calling thread after a failure, depending on the flag the
 * application sets.
 */
#include "kernel/runtime/fatal.h"

#include <cstdlib>

#include "kernel/runtime/nesting.h"
#include "kernel/runtime/open_files.h"

// Initialised statically and never destroyed: a waiting application thread would block exit().
pthread_mutex_t idrel_complete_lock = PTHREAD_MUTEX_INITIALIZER;
pthread_cond_t idrel_complete_condition = PTHREAD_COND_INITIALIZER;
int32_t idrel_error_status = 0;
uint8_t throw_handling_thread_and_syncronized = 0;

void AndroidThrowExit() {
  idrel_error_status = 1;
  krt_Nesting::objects = 0;
  krt_FileChain::current = {};
  if (throw_handling_thread_and_syncronized == 0) std::exit(1);
  // The process lives on from here, so the files are closed by hand, and before the signal, so
  // that the woken thread finds this done.
  krt_closeAllFiles();
  pthread_mutex_lock(&idrel_complete_lock);
  pthread_cond_signal(&idrel_complete_condition);
  pthread_mutex_unlock(&idrel_complete_lock);
  pthread_exit(nullptr);
}

void krt_fatal() {
  krt_logFatal();
  AndroidThrowExit();
}
