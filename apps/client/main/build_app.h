#pragma once

#include <memory>
#include <string>

#include "appshell/shell.h"
#include "backend/link.h"
#include "local/accounts.h"

namespace app {
class App;
}

namespace client {

// What is ready before the window opens.
struct StartUp {
  std::unique_ptr<backend::Link> link;
  accounts::Saved accounts;
  std::string server;
  bool demo = false;
  std::function<void(app::App&)> after_frame;  // for a benchmark that steers the client
};
StartUp start_up(bool demo);  // the account that was last signed in, or the demo, connects already

// Makes the application while the window opens. If the user wants a reset, `on_reset_wanted` is called on the way out.
std::unique_ptr<appshell::Application>
build_app(const appshell::CreationInfo&, StartUp, std::function<void()> on_reset_wanted = [] {});

}
