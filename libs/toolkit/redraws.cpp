#include "toolkit/redraws.h"

#include <algorithm>
#include <chrono>
#include <string_view>

namespace toolkit {

namespace {

constexpr double NEVER = 1e9;
constexpr double SLACK = 0.002;  // a timer may fire a little early

double steady_seconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

bool same(const std::source_location& a, const std::source_location& b) {
  return a.line() == b.line() && a.column() == b.column() && std::string_view(a.file_name()) == b.file_name();
}

}

void RedrawRequests::ask(double delay, const std::source_location& cause) {
  std::function<void(double)> wake;
  {
    const std::lock_guard lock(mutex_);
    const bool in_frame = frame_thread_ == std::this_thread::get_id();
    const double due = (in_frame ? time_ : steady_seconds() + clock_offset_) + std::max(0., delay);
    const auto known = std::ranges::find_if(requests_, [&](const Request& each) { return same(each.cause, cause); });
    if (known == requests_.end())
      requests_.push_back({due, cause});
    else
      known->due = std::min(known->due, due);
    if (!in_frame) wake = wake_;
  }
  if (wake) wake(std::max(0., delay));
}

void RedrawRequests::on_outside_request(std::function<void(double delay)> wake) {
  const std::lock_guard lock(mutex_);
  wake_ = std::move(wake);
}

void RedrawRequests::begin_frame(double time) {
  const std::lock_guard lock(mutex_);
  frame_thread_ = std::this_thread::get_id();
  time_ = time;
  clock_offset_ = time - steady_seconds();
  causes_.clear();
  std::erase_if(requests_, [&](const Request& request) {
    if (request.due > time + SLACK) return false;
    causes_.push_back(request.cause);
    return true;
  });
}

double RedrawRequests::end_frame() {
  const std::lock_guard lock(mutex_);
  frame_thread_ = {};
  double next = time_ + NEVER;
  for (const Request& request : requests_) next = std::min(next, request.due);
  return std::max(0., next - time_);
}

}
