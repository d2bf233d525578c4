#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "backend/link.h"
#include "base/parcel.h"

namespace backend {

inline constexpr std::chrono::milliseconds SOON{100};  // see Redraw

// Connects the two ends. Commands go straight to the receiver at the network's end; events wait in a queue until the
// next frame takes them.
class ThreadPipe {
 public:
  // Called with each command, on the sender's thread, so it must not wait. None: the interface has gone.
  using Receiver = std::function<void(std::optional<base::Parcel>)>;
  explicit ThreadPipe(Receiver);

  void send_command(std::optional<base::Parcel>);
  void stop_receiving();  // later commands are dropped

  void send_event(uint64_t session, base::Parcel);
  std::optional<base::Parcel> next_event(uint64_t session);

  Errand errand() const { return errands_; }
  bool has_errands() const { return errands_.use_count() > 1; }

  void on_redraw(std::function<void(std::chrono::milliseconds)>);
  void ask_for_redraw(std::chrono::milliseconds delay);
  std::chrono::milliseconds pace();  // until the next frame that several events may share

 private:
  struct Event {
    uint64_t session;
    base::Parcel parcel;
  };

  std::mutex receiver_lock_;
  std::shared_ptr<const Receiver> receiver_;
  std::mutex events_lock_;
  std::deque<Event> events_;
  const Errand errands_ = std::make_shared<char>();
  std::mutex redraw_lock_;
  std::chrono::steady_clock::time_point paced_frame_;  // the latest that was asked for
  std::shared_ptr<const std::function<void(std::chrono::milliseconds)>> redraw_;
};

}
