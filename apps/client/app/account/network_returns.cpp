#include "app/account/network_returns.h"

#include "app/account/session.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "platform/network_state.h"
#include "toolkit/context.h"

namespace app {
namespace {

struct NetworkSigns {
  bool is_focused = false;
  uint32_t returns = 0;
  static constexpr auto lives = Lives::Program;
};

}

void connect_when_network_returns(App& app, toolkit::Context& ctx) {
  auto& signs = app.state<NetworkSigns>();
  const auto& session = app.state<Session>();
  const bool was_focused = std::exchange(signs.is_focused, ctx.input().focused);
  if (!session.wanted || session.demo || session.connection != Connection::Disconnected) return;
  const uint32_t returns = network_state::returns();
  const bool has_returned = std::exchange(signs.returns, returns) != returns;
  if (has_returned || (signs.is_focused && !was_focused)) send_command(app.link(), commands::ConnectNow{});
}

}
