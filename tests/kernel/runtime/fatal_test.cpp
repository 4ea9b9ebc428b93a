/*
 * Checks how the library ends and reports failures: on the fatal path, at process exit and through
 * its messages. With the thread switch set, a fatal error ends the calling thread, while the
 * waiting thread learns of it from a shared status, lock and condition. Cases that end a process
 * run in a child.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "kernel/basic/string.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/messages.h"

namespace {

void* failingCall(void*) {
  kbs_IntObj number;
  number.readFromString("kbs_NoSuchClass 5");
  std::_Exit(2);  // never reached
}

// An application that runs the library on a thread of its own and waits for the end of it.
void outliveFailures() {
  throw_handling_thread_and_syncronized = 1;
  for (int round = 0; round < 3; ++round) {
    // Without this reset the second round would see the old status and not wait at all.
    idrel_error_status = 0;
    // The lock is taken before the thread starts; the wait releases it while sleeping and holds it
    // again for each look at the status.
    pthread_mutex_lock(&idrel_complete_lock);
    pthread_t worker;
    pthread_create(&worker, nullptr, failingCall, nullptr);
    while (idrel_error_status == 0) pthread_cond_wait(&idrel_complete_condition, &idrel_complete_lock);
    pthread_mutex_unlock(&idrel_complete_lock);
    pthread_join(worker, nullptr);
  }
  kbs_IntObj number;
  number.readFromString("kbs_IntObj 5");
  std::exit(number.value);
}

TEST(FatalDeathTest, EndsOnlyTheCallingThreadWhenAsked) {
  constexpr const char* line = "Idrel Face lib fatal error, exiting...\n";
  // One line for each of the three rounds and nothing else; exit code 5 shows that the library
  // still reads objects afterwards.
  EXPECT_EXIT(outliveFailures(), testing::ExitedWithCode(5),
              std::string("^") + line + line + line + "$");
}

void* waitForEver(void*) {
  pthread_mutex_lock(&idrel_complete_lock);
  for (;;) pthread_cond_wait(&idrel_complete_condition, &idrel_complete_lock);
}

TEST(FatalDeathTest, ExitDoesNotWaitForAWaitingThread) {
  const auto exitBesideAWaitingThread = [] {
    ::alarm(10);
    pthread_t waiting;
    pthread_create(&waiting, nullptr, waitForEver, nullptr);
    ::usleep(50000);
    std::exit(0);
  };
  EXPECT_EXIT(exitBesideAWaitingThread(), testing::ExitedWithCode(0), "");
}

TEST(StandardStreams, LeaveTheApplicationsOutputAlone) {
  int ends[2];
  ASSERT_EQ(::pipe(ends), 0);
  // Output still buffered here would be copied into the child and written twice.
  std::fflush(stdout);
  const pid_t child = ::fork();
  if (child == 0) {
    ::dup2(ends[1], 1);
    std::printf("still in the buffer");
    std::exit(0);
  }
  ::close(ends[1]);
  char text[64] = {};
  EXPECT_GT(::read(ends[0], text, sizeof text - 1), 0);
  EXPECT_STREQ(text, "still in the buffer");
  ::close(ends[0]);
  ::waitpid(child, nullptr, 0);
}

TEST(Messages, NewestErrorAndWarnings) {
  const std::string argument(2000, 'x');
  {
    const krt_Error error("%s", argument.c_str());
    EXPECT_EQ(error.text(), "krt_Error " + argument);
    EXPECT_EQ(krt_lastMessage(), ("krt_Error " + argument).substr(0, 1023));
  }
  EXPECT_STREQ(krt_lastMessage(), "");
  // Static, because a handler without captures cannot reach a local variable.
  static std::string heard;
  krt_warning("nobody listens");
  krt_warningHandler = [](const char* text) { heard = text; };
  krt_warning("%s", argument.c_str());
  krt_warningHandler = nullptr;
  EXPECT_EQ(heard, argument.substr(0, 1022));
}

}  // namespace
