#include "voice/session/threads.h"

#include <string>
#include <system_error>
#include <thread>

#include <pthread.h>

namespace voice {

void Threads::Count::add(int change) {
  const std::lock_guard lock(mutex);
  running += change;
  if (running == 0) fell.notify_all();
}

bool Threads::start(const char* name, std::function<void()> work) const {
  constexpr size_t LONGEST_NAME = 15;
  count_->add(1);
  try {
    std::thread([count = count_, name = std::string(name).substr(0, LONGEST_NAME), work = std::move(work)]() mutable {
      pthread_setname_np(pthread_self(), name.c_str());
      work();
      work = {};
      count->add(-1);
    }).detach();
    return true;
  } catch (const std::system_error&) {
    count_->add(-1);
    return false;
  }
}

void Threads::wait() const {
  std::unique_lock lock(count_->mutex);
  count_->fell.wait(lock, [&] { return count_->running == 0; });
}

void Threads::wait(std::chrono::milliseconds at_most) const {
  std::unique_lock lock(count_->mutex);
  count_->fell.wait_for(lock, at_most, [&] { return count_->running == 0; });
}

}
