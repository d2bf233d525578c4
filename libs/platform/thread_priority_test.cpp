#include <thread>

#include <doctest/doctest.h>
#include <sys/resource.h>
#include <unistd.h>

#include "platform/thread_priority.h"

TEST_CASE("a priority is raised for one thread alone, or refused and left as it was") {
  const int before = getpriority(PRIO_PROCESS, gettid());
  bool is_raised = false;
  int after = 0;
  std::thread([&] {
    is_raised = thread_priority::raise(thread_priority::Kind::Audio, "test");
    after = getpriority(PRIO_PROCESS, gettid());
  }).join();

  CHECK(after == (is_raised ? -11 : before));
  CHECK(getpriority(PRIO_PROCESS, gettid()) == before);
}
