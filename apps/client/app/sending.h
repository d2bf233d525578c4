#pragma once

#include "app/requests.h"
#include "backend/commands/requests.h"

namespace app {

using commands::Tries;

// Hands a route to the network thread; its answer comes under that key. What the others take is app::request.
void send(App&, const routes::Call&, std::string key, Tries = Tries::One);

// What has to be taken before the route is sent; null: nothing.
std::shared_ptr<commands::HttpRequest> first_step(App&, const routes::Call&);

}
