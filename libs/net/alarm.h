#pragma once

#include <chrono>
#include <memory>

#include "net/task.h"

// Waiting for a moment rather than for a while, so that what recurs doesn't drift.
namespace net {

// A moment that others on the loop may move while one task waits for it.
class Alarm {
 public:
  Alarm();
  void set(std::chrono::steady_clock::time_point) const;
  Task<> wait() const;  // until the moment that was set last; before any was, for ever

 private:
  std::shared_ptr<struct AlarmState> state_;
};

}
