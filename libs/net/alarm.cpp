#include "net/alarm.h"

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>

#include "net/loop.h"

namespace asio = boost::asio;
using Clock = std::chrono::steady_clock;

namespace net {

struct AlarmState {
  asio::steady_timer timer{loop_context(), Clock::time_point::max()};
};

namespace {

// Setting another time cancels the wait, and so does ending the task. In the second case, the next co_await throws.
Task<> wait_for(std::shared_ptr<AlarmState> state) {
  do co_await state->timer.async_wait(asio::as_tuple(asio::use_awaitable));
  while (Clock::now() < state->timer.expiry());
}

}

Alarm::Alarm() : state_(std::make_shared<AlarmState>()) {}

void Alarm::set(Clock::time_point moment) const {
  if (moment != state_->timer.expiry()) state_->timer.expires_at(moment);
}

Task<> Alarm::wait() const {
  return wait_for(state_);
}

}
