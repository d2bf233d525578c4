#pragma once

#include <atomic>
#include <chrono>

#include <semaphore.h>

namespace voice::audio {

// Wakes the one thread that waits for it. Ringing takes no lock and allocates nothing, so that callbacks of sound
// devices may do it.
class Bell {
 public:
  Bell() { sem_init(&rings_, 0, 0); }
  ~Bell() { sem_destroy(&rings_); }
  Bell(const Bell&) = delete;

  void ring() {
    if (!is_rung_.exchange(true)) sem_post(&rings_);
  }

  // What was done before a ring is seen after this.
  bool answer() { return is_rung_.exchange(false); }
  void wait_for(std::chrono::nanoseconds time) {
    timespec end{};
    clock_gettime(CLOCK_MONOTONIC, &end);
    const auto total = std::chrono::nanoseconds(end.tv_nsec) + time;
    end.tv_sec += total / std::chrono::seconds(1);
    end.tv_nsec = (total % std::chrono::seconds(1)).count();
    sem_clockwait(&rings_, CLOCK_MONOTONIC, &end);
    answer();
  }

 private:
  sem_t rings_;
  std::atomic<bool> is_rung_ = false;
};

}
