#include "backend/thread_pipe.h"

#include <algorithm>
#include <utility>

namespace backend {

ThreadPipe::ThreadPipe(Receiver receiver) : receiver_(std::make_shared<const Receiver>(std::move(receiver))) {}

void ThreadPipe::send_command(std::optional<base::Parcel> command) {
  std::shared_ptr<const Receiver> receiver;
  {
    const std::lock_guard lock(receiver_lock_);
    receiver = receiver_;
  }
  if (receiver) (*receiver)(std::move(command));
}

void ThreadPipe::stop_receiving() {
  const std::lock_guard lock(receiver_lock_);
  receiver_ = nullptr;
}

void ThreadPipe::send_event(uint64_t session, base::Parcel event) {
  const std::lock_guard lock(events_lock_);
  events_.push_back({session, std::move(event)});
}

std::optional<base::Parcel> ThreadPipe::next_event(uint64_t session) {
  const std::lock_guard lock(events_lock_);
  while (!events_.empty()) {
    Event event = std::move(events_.front());
    events_.pop_front();
    if (event.session == 0 || event.session == session) return std::move(event.parcel);
  }
  return {};
}

void ThreadPipe::on_redraw(std::function<void(std::chrono::milliseconds)> ask) {
  const std::lock_guard lock(redraw_lock_);
  redraw_ = std::make_shared<const std::function<void(std::chrono::milliseconds)>>(std::move(ask));
}

std::chrono::milliseconds ThreadPipe::pace() {
  const std::lock_guard lock(redraw_lock_);
  const auto now = std::chrono::steady_clock::now();
  if (now >= paced_frame_) paced_frame_ = std::max(now, paced_frame_ + SOON);
  return std::chrono::ceil<std::chrono::milliseconds>(paced_frame_ - now);
}

void ThreadPipe::ask_for_redraw(std::chrono::milliseconds delay) {
  std::shared_ptr<const std::function<void(std::chrono::milliseconds)>> redraw;
  {
    const std::lock_guard lock(redraw_lock_);
    redraw = redraw_;
  }
  if (redraw) (*redraw)(delay);
}

}
