#pragma once

#include <chrono>
#include <memory>

#include "net/task.h"

// Waiting until a point in time, not for a duration, so that repeated actions don't drift.
namespace net {

// A point in time that other tasks of the loop may move while one task waits for it.
class Alarm {
 public:
  Alarm();
  void set(std::chrono::steady_clock::time_point) const;
  Task<> wait() const;  // until the time that was set last; forever if none was

 private:
  std::shared_ptr<struct AlarmState> state_;
};

}
