#pragma once

#include <functional>
#include <mutex>
#include <source_location>
#include <thread>
#include <vector>

namespace toolkit {

// Any thread may ask for a frame. If the same line of code asks again, the earlier time counts.
class RedrawRequests {
 public:
  void ask(double delay, const std::source_location& = std::source_location::current());
  void on_outside_request(std::function<void(double delay)>);

  // These are for the interface thread. The requests that are due when a frame begins are its causes.
  void begin_frame(double time);
  double end_frame();  // seconds until the next frame is wanted
  const std::vector<std::source_location>& causes() const { return causes_; }

 private:
  struct Request {
    double due;
    std::source_location cause;
  };
  std::mutex mutex_;
  std::vector<Request> requests_;
  std::function<void(double delay)> wake_;
  std::thread::id frame_thread_;  // set while a frame is drawn: requests of this thread needn't wake the loop then
  double time_ = 0, clock_offset_ = 0;
  std::vector<std::source_location> causes_;
};

}
