#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

namespace voice {

// The engine's threads. They are never joined, since ending a call must not wait for a thread. Copies share one count.
class Threads {
 public:
  bool start(const char* name, std::function<void()> work) const;  // false: the system refuses

  // Waits until none runs, and all that their work held is released.
  void wait() const;
  void wait(std::chrono::milliseconds at_most) const;

 private:
  struct Count {
    std::mutex mutex;
    std::condition_variable fell;
    int running = 0;

    void add(int change);
  };

  std::shared_ptr<Count> count_ = std::make_shared<Count>();
};

}
