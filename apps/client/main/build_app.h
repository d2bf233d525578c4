#pragma once

#include <memory>

#include "appshell/shell.h"
#include "backend/link.h"

namespace client {

// Once the window is there: the application behind it. The demo starts its session at once.
std::unique_ptr<appshell::Application> build_app(const appshell::CreationInfo&, std::unique_ptr<backend::Link>,
                                                 bool demo);

}
