#pragma once

#include <chrono>
#include <mutex>
#include <optional>
#include <thread>

namespace appshell {

// When the next frame is due. Any thread may ask for an earlier one, which wakes the event loop.
class RedrawClock {
 public:
  using Time = std::chrono::steady_clock::time_point;

  void ask(double delay_seconds);
  std::optional<Time> due() const;  // none: nobody waits for a frame
  void frame_begins();              // what is asked for from now on is the next frame's

  void open();   // called by the loop, which can be woken from now on
  void close();  // from now on nobody wakes the loop any more

 private:
  mutable std::mutex mutex_;
  std::optional<Time> due_;
  bool open_ = false;
  std::thread::id loop_;  // this thread needn't wake itself
};

}
