#pragma once

#include "app/app.h"

namespace app {

// Whoever comes back to the window, or into a network, doesn't wait for the next attempt.
void connect_when_network_returns(App&, toolkit::Context&);

}
