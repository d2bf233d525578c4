#pragma once

#include "app/requests.h"
#include "backend/commands/requests.h"

namespace app {

using commands::Tries;

// Hands a route to the network thread; its answer comes under that key. All other code uses app::request.
void send(App&, const routes::Call&, std::string key, Tries = Tries::One);

// The request that must succeed before this one is sent; null: none.
std::shared_ptr<commands::HttpRequest> first_step(App&, const routes::Call&);

}
