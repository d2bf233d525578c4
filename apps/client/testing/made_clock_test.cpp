#include <atomic>
#include <cerrno>
#include <ctime>

#include <dlfcn.h>
#include <doctest/doctest.h>
#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "testing/made_clock.h"

namespace {

constexpr int64_t SECOND = 1'000'000'000;

std::atomic<bool> stands;
std::atomic<int64_t> ahead;    // of the real clocks while they run, in nanoseconds
std::atomic<int64_t> elapsed;  // since the monotonic clock's zero while they are stopped

int64_t real(clockid_t clock) {
  timespec time{};
  syscall(SYS_clock_gettime, clock, &time);
  return time.tv_sec * SECOND + time.tv_nsec;
}

timespec as_timespec(int64_t nanoseconds) {
  return {nanoseconds / SECOND, nanoseconds % SECOND};
}

bool is_cpu_time(clockid_t clock) {
  return clock == CLOCK_PROCESS_CPUTIME_ID || clock == CLOCK_THREAD_CPUTIME_ID;
}

// The wall clock is computed from the monotonic one, since the system may set its own wall clock back.
int64_t made(clockid_t clock) {
  static const int64_t zero = real(CLOCK_REALTIME) - real(CLOCK_MONOTONIC);
  const bool is_wall_clock = clock == CLOCK_REALTIME || clock == CLOCK_REALTIME_COARSE;
  const int64_t now = stands ? elapsed.fetch_add(1000) : real(CLOCK_MONOTONIC) + ahead;
  return now + (is_wall_clock ? zero : 0);
}

}

extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  *time = as_timespec(is_cpu_time(clock) ? real(clock) : made(clock));
  return 0;
}

extern "C" time_t time(time_t* seconds) noexcept {
  const time_t now = made(CLOCK_REALTIME) / SECOND;
  if (seconds) *seconds = now;
  return now;
}

// Without a timerfd, the event loop reads the clock itself.
extern "C" int timerfd_create(int clock, int flags) noexcept {
  if (!stands) return int(syscall(SYS_timerfd_create, clock, flags));
  errno = ENOSYS;
  return -1;
}

// The kernel waits by its own clock, so a made-up time can't be passed to it.
extern "C" int pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock,
                                      const timespec* until) {
  static const auto wait =
      reinterpret_cast<decltype(&pthread_cond_clockwait)>(dlsym(RTLD_NEXT, "pthread_cond_clockwait"));
  const timespec end = as_timespec(until->tv_sec * SECOND + until->tv_nsec - made(clock) + real(clock));
  return wait(condition, mutex, clock, &end);
}

extern "C" int pthread_cond_timedwait(pthread_cond_t* condition, pthread_mutex_t* mutex, const timespec* until) {
  return pthread_cond_clockwait(condition, mutex, CLOCK_REALTIME, until);
}

namespace testing {

MadeClock::MadeClock() {
  elapsed = made(CLOCK_MONOTONIC);
  stands = true;
}

MadeClock::~MadeClock() {
  ahead = elapsed - real(CLOCK_MONOTONIC);
  stands = false;
}

void MadeClock::pass(std::chrono::duration<double> time) {
  elapsed += int64_t(time.count() * double(SECOND));
}

}

TEST_CASE("a made clock goes on when told, and never back") {
  using namespace std::chrono;
  const auto wall = system_clock::now();
  const auto before = steady_clock::now();
  {
    testing::MadeClock clock;
    clock.pass(hours(8));
    CHECK(system_clock::now() - wall >= hours(8));
    CHECK(steady_clock::now() - before < hours(8) + minutes(5));
  }
  CHECK(steady_clock::now() - before >= hours(8));
}
