#pragma once

#include <span>
#include <string_view>
#include <variant>

#include "app/app.h"
#include "backend/events/session.h"
#include "store/as_of.h"

namespace json {
class Reader;
}

namespace client {

// Most dispatches only change the store; those that come in several forms tell it their name.
using DispatchStep = std::variant<void (*)(app::App&, json::Reader&), void (*)(app::App&, json::Reader&, store::AsOf),
                                  void (*)(store::Store&, json::Reader&, store::AsOf),
                                  void (*)(store::Store&, std::string_view name, json::Reader&, store::AsOf)>;

struct DispatchHandler {
  std::string_view name;
  DispatchStep run;
  bool tells_state = false;  // how something is now: it may have to be heard again (store::hear)
};

std::span<const DispatchHandler> dispatch_handlers();

// What the gateway reports: its dispatches, and how the connection fares.
void handle_gateway(app::App&, backend::events::Gateway&&);

}
