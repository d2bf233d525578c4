#pragma once

#include <memory>
#include <span>
#include <string>

#include "appshell/shell.h"
#include "backend/link.h"

namespace client {

struct Launch {
  bool demo = false;
  std::string scroll_bench;  // a file with what to scroll through
};
Launch launch_of(std::span<const char* const> arguments);

// Once the window is there: the application behind it. The demo starts its session at once.
std::unique_ptr<appshell::Application> build_app(const appshell::CreationInfo&, std::unique_ptr<backend::Link>,
                                                 const Launch&);

}
