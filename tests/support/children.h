// Work that may end on the fatal path or crash, done in child processes: a crash is a failure of
// the test, an end on the fatal path is not.
//
//   inChildren(1000, [](int i) { survives([&] { ... }); }, [](int i) { return "case " + ...; });
#pragma once

#include <gtest/gtest.h>
#include <malloc.h>
#include <pthread.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "kernel/runtime/fatal.h"
#include "support/test_files.h"

// What a child process and the test share.
struct Shared {
  int item;       // in work
  int fatalEnds;  // that the child met and went on from
  uint32_t size;  // of the damaged bytes in work
  char message[4096];
  char bytes[1 << 20];

  void fail(const std::string& text) {
    const size_t used = std::strlen(message);
    std::snprintf(message + used, sizeof message - used, "%s\n", text.c_str());
  }
};

inline Shared& shared() {
  static void* const memory =
      ::mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  return *static_cast<Shared*>(memory);
}

// Runs the work on a thread of its own, as applications do that want to outlive a failure. False
// when it ended on the fatal path.
inline bool survives(const std::function<void()>& work, size_t stackBytes = 8 << 20) {
  idrel_error_status = 0;
  throw_handling_thread_and_syncronized = 1;
  const auto run = [](void* argument) -> void* {
    (*static_cast<const std::function<void()>*>(argument))();
    return nullptr;
  };
  pthread_attr_t attributes;
  ::pthread_attr_init(&attributes);
  ::pthread_attr_setstacksize(&attributes, stackBytes);
  pthread_t thread;
  if (::pthread_create(&thread, &attributes, run, const_cast<std::function<void()>*>(&work)) != 0)
    std::abort();
  ::pthread_join(thread, nullptr);
  ::pthread_attr_destroy(&attributes);
  shared().fatalEnds += idrel_error_status;
  return idrel_error_status == 0;
}

// qemu ignores this limit.
inline void limitMemory() {
  ::mallopt(M_ARENA_MAX, 1);
  uint64_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  const rlim_t most = rlim_t(pages * uint64_t(::sysconf(_SC_PAGESIZE)) + (400u << 20));
  const rlimit limit = {most, most};
  ::setrlimit(RLIMIT_AS, &limit);
}

// A hang ends in a signal. Processor time counts, so a busy machine fails no test; the clock is for
// calls that block.
inline void limitTime() {
  const itimerval processorTime = {.it_interval = {}, .it_value = {.tv_sec = 60, .tv_usec = 0}};
  ::setitimer(ITIMER_PROF, &processorTime, nullptr);
  ::alarm(300);
}

// A thread for each case and its maker take turns. On several processors each turn waits for
// another one to wake up or to have time, which makes long runs seem to stand still.
inline void stayOnOneProcessor() {
  cpu_set_t here;
  CPU_ZERO(&here);
  CPU_SET(unsigned(std::max(::sched_getcpu(), 0)), &here);
  ::sched_setaffinity(0, sizeof here, &here);
}

// Does work(0) to work(count - 1) in a child process, and in a new one after each that dies.
inline void inChildren(int count, const std::function<void(int)>& work,
                       const std::function<std::string(int)>& describe) {
  constexpr const char* fatalLine = "Idrel Face lib fatal error, exiting...\n";
  constexpr int mostPerChild = 5000;  // a thread that ends on the fatal path frees nothing
  const std::string log = testing::TempDir() + "children_" + std::to_string(::getpid());
  int failures = 0;
  for (int next = 0; next < count && failures < 20;) {
    const int end = std::min(count, next + mostPerChild);
    shared().item = next;
    shared().fatalEnds = 0;
    shared().size = 0;
    shared().message[0] = 0;
    const pid_t child = ::fork();
    if (child == 0) {
      if (!std::freopen(log.c_str(), "w", stderr)) std::abort();
      ::unsetenv("KPL_PATH");
      limitMemory();
      stayOnOneProcessor();
      for (int i = next; i < end; ++i) {
        shared().item = i;
        limitTime();
        work(i);
      }
      ::_exit(0);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    std::string errors = readFile(log);
    int lines = 0;
    for (size_t at; (at = errors.find(fatalLine)) != std::string::npos; ++lines)
      errors.erase(at, std::strlen(fatalLine));
    std::string failure = shared().message;
    next = end;
    if (status != 0) {
      next = shared().item + 1;
      failure += describe(shared().item) +
                 (WIFSIGNALED(status) ? ": signal " + std::to_string(WTERMSIG(status))
                                      : ": exit status " + std::to_string(WEXITSTATUS(status)));
      if (shared().size > 0) {
        const std::string kept = testing::TempDir() + "damaged_" + std::to_string(shared().item);
        writeFile(kept, std::string(shared().bytes, shared().size));
        failure += ", read from " + kept;
      }
    } else if (lines != shared().fatalEnds) {
      failure += "not one line for each fatal end";
    }
    if (failure.empty() && errors.empty()) continue;
    ++failures;
    ADD_FAILURE() << failure << "\n" << errors.substr(0, 5000);
  }
  std::filesystem::remove(log);
}
