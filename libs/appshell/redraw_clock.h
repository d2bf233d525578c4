#pragma once

#include <chrono>
#include <mutex>
#include <optional>
#include <thread>

namespace appshell {

// When the next frame is due. Any thread may bring it forward, and so wakes the event loop.
class RedrawClock {
 public:
  using Time = std::chrono::steady_clock::time_point;

  void ask(double delay_seconds);
  std::optional<Time> due() const;  // none: nobody waits for a frame
  void frame_begins();              // what is asked for from now on is the next frame's

  void open();   // by the loop: from here on it can be woken
  void close();  // from here on nobody reaches it any more

 private:
  mutable std::mutex mutex_;
  std::optional<Time> due_;
  bool open_ = false;
  std::thread::id loop_;  // it needs no waking by itself
};

}
