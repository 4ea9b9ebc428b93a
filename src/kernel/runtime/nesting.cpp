#include "kernel/runtime/nesting.h"

#include <pthread.h>

#include <algorithm>

int32_t krt_Nesting::objects = 0;
krt_FileChain krt_FileChain::current;

namespace {

// The end of a thread's stack that recursion must not reach. Stacks grow downwards.
struct Reserve {
  uintptr_t bottom = 0;
  uintptr_t size = 0;
};

// Half of a small stack: writing, running or freeing a tree may need more than reading it did.
Reserve reserveOfThisThread() {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return {};
  void* bottom = nullptr;
  size_t size = 0;
  pthread_attr_getstack(&attributes, &bottom, &size);
  pthread_attr_destroy(&attributes);
  return {reinterpret_cast<uintptr_t>(bottom), std::min<size_t>(size / 2, 2 << 20)};
}

}  // namespace

// On a stack that isn't the thread's own, such as a coroutine's, the difference is large or wraps
// around, and only the counters guard.
void krt_requireStack() {
  static thread_local const Reserve reserve = reserveOfThisThread();
  const uintptr_t here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  krt_require(here - reserve.bottom >= reserve.size);
}
