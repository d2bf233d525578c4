/*
 * Decides on each call whether to ask the backend for a connection at once. It acts only for a
 * wanted session that is disconnected, and shares the time of the next try between calls.
 */
#include "app/account/network_returns.h"

#include <chrono>
#include <random>

#include "app/account/session.h"
#include "app/desktop/window.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "platform/network_state.h"
#include "toolkit/context.h"

namespace app {
namespace {

using std::chrono::steady_clock;

struct NetworkSigns {
  uint32_t returns = 0;
  steady_clock::time_point next_try{};
  static constexpr auto lives = Lives::Program;
};

// The service's clients mustn't all come back in the same moment.
std::chrono::milliseconds time_between_tries() {
  static std::minstd_rand numbers{std::random_device()()};
  return std::chrono::milliseconds(std::uniform_int_distribution(8000, 12'000)(numbers));
}

}

void connect_when_network_returns(App& app, toolkit::Context& ctx) {
  auto& signs = app.state<NetworkSigns>();
  const auto& session = app.state<Session>();
  if (!session.wanted || session.demo || session.connection != Connection::Disconnected) return;
  const uint32_t returns = network_state::returns();
  // The counter is compared with the one last seen, so going from 2 to 4 is one return. It isn't
  // looked at while connected; a return from that time shows at the first call after the loss.
  const bool has_returned = std::exchange(signs.returns, returns) != returns;
  const bool is_shown = !is_window_hidden(app) && !ctx.input().window.minimized.value_or(false);
  const auto now = steady_clock::now();
  // A returning network overrides both the hidden window and the waiting time.
  if (!has_returned && (!is_shown || now < signs.next_try)) return;
  signs.next_try = now + time_between_tries();
  send_command(app.link(), commands::ConnectNow{});
}

}
