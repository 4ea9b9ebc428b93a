// Linked into the test programs of sanitizer builds.
#include <gtest/gtest.h>
#include <unistd.h>

// The sanitizers' own library looks for these names in the program.
#define SANITIZER_HOOK extern "C" __attribute__((visibility("default")))

namespace {
const pid_t main_process = getpid();
}

// A sanitizer report must not look like the library's fatal exit, whose status is 1.
SANITIZER_HOOK const char* __asan_default_options() {
  // Too large an allocation fails as it does without them.
  return "exitcode=99:allocator_may_return_null=1";
}
SANITIZER_HOOK const char* __ubsan_default_options() { return "exitcode=99"; }

// A child process that ends on the fatal path frees nothing.
SANITIZER_HOOK int __lsan_is_turned_off() {
  return getpid() != main_process || testing::internal::InDeathTestChild();
}
