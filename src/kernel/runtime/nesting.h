// How deep outside data may nest: objects inside one another, and files that name one another. A
// krt_NestingGuard counts one level while it lives.
#pragma once

#include <cstdint>

#include "kernel/runtime/fatal.h"

// Recursion over outside data counts here, so that a crafted file cannot exhaust the stack. The
// counter belongs to the work in hand, as krt_FileChain::current does: the fatal path, which may
// end only a thread, resets both.
struct krt_Nesting {
  static int32_t objects;
  static constexpr int32_t deepestObject = 3000;  // trees made from cascades: one level a stage
  static constexpr int32_t deepestFile = 100;
};

// Fatal when the calling thread is running out of stack.
void krt_requireStack();

class krt_NestingGuard {
 public:
  krt_NestingGuard(int32_t& counter, int32_t limit) : counter_(counter) {
    krt_require(counter_ < limit);
    if (counter_ >= shallow) krt_requireStack();
    ++counter_;
  }
  ~krt_NestingGuard() { --counter_; }
  krt_NestingGuard(const krt_NestingGuard&) = delete;
  krt_NestingGuard& operator=(const krt_NestingGuard&) = delete;

 private:
  // An application may call from deep in its own stack; an ordinary model must still be read there.
  static constexpr int32_t shallow = 16;

  int32_t& counter_;
};

// The files that led to the data in hand, each named in the one before. A file that a record or a
// pre-template leads to continues their chain also when it is loaded later. In a model only the
// files that are being read count.
struct krt_FileChain {
  int32_t length = 0;
  bool fromStranger = false;  // begins in a record or a pre-template

  int32_t longest() const { return fromStranger ? 3 : krt_Nesting::deepestFile; }
  // The objects of an ordinary record nest 3 deep.
  int32_t deepestObject() const { return fromStranger ? 32 : krt_Nesting::deepestObject; }

  static krt_FileChain current;
};

// Puts another chain in place of the current one while it lives.
class krt_FileChainGuard {
 public:
  explicit krt_FileChainGuard(const krt_FileChain& chain) : outer_(krt_FileChain::current) {
    krt_FileChain::current = chain;
  }
  ~krt_FileChainGuard() { krt_FileChain::current = outer_; }
  krt_FileChainGuard(const krt_FileChainGuard&) = delete;
  krt_FileChainGuard& operator=(const krt_FileChainGuard&) = delete;

 private:
  const krt_FileChain outer_;
};
