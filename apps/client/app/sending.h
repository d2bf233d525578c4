#pragma once

#include "app/requests.h"

namespace app {

enum class Tries : uint8_t { One, UntilAnswered };

// Hands a route to the network thread; its answer comes under that key. What the others take is app::request.
void send(App&, const routes::Call&, std::string key, Tries = Tries::One);

}
