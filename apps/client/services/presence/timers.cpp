#include "services/presence/activity_clock.h"
#include "services/presence/presence.h"

namespace presence {
namespace {

// Updates the presence when the user comes back, and again when their latest input begins to count.
net::Task<> greet_returns(Presence& presence) {
  while (true) {
    co_await user_is_back();
    presence.tick_idle(now_ms());
    for (uint64_t now = now_ms(); now < latest_input_counts_at(); now = now_ms())
      co_await net::sleep(std::chrono::milliseconds(latest_input_counts_at() - now));
    presence.tick_idle(now_ms());
  }
}

}

net::Task<> run_timers(Presence& presence) {
  constexpr std::chrono::seconds BETWEEN_LOOKS{30};
  const net::Job returns = net::start(greet_returns(presence));
  while (true) {
    co_await net::sleep(BETWEEN_LOOKS);
    presence.tick_idle(now_ms());
  }
}

}
