#pragma once

#include <atomic>
#include <chrono>

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace voice::audio {

// Wakes the one thread that waits for it. Ringing takes no lock and allocates nothing, so that callbacks of sound
// devices may do it.
class Bell {
 public:
  Bell() = default;
  ~Bell() { close(rings_); }
  Bell(const Bell&) = delete;

  void ring() {
    if (!is_rung_.exchange(true)) eventfd_write(rings_, 1);
  }

  void wait_for(std::chrono::milliseconds time) {
    pollfd rings{rings_, POLLIN, 0};
    eventfd_t count;
    if (poll(&rings, 1, int(time.count())) > 0) eventfd_read(rings_, &count);
    answer();
  }

  // True: it was rung, and all that was done before the ring is visible now.
  bool answer() { return is_rung_.exchange(false); }

 private:
  const int rings_ = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  std::atomic<bool> is_rung_ = false;
};

}
