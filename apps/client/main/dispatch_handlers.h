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

// Most dispatches only change the store. A store function that handles several of them also gets the dispatch's name.
using DispatchStep = std::variant<void (*)(app::App&, json::Reader&), void (*)(app::App&, json::Reader&, store::AsOf),
                                  void (*)(store::Store&, json::Reader&, store::AsOf),
                                  void (*)(store::Store&, std::string_view name, json::Reader&, store::AsOf)>;

struct DispatchHandler {
  std::string_view name;
  DispatchStep run;
  bool tells_state = false;  // says how something is now, so it may have to be heard again (store::hear)
};

std::span<const DispatchHandler> dispatch_handlers();

// Handles what the gateway reports: its dispatches, and the state of the connection.
void handle_gateway(app::App&, backend::events::Gateway&&);

}
