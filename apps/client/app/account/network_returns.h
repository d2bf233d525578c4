#pragma once

#include "app/app.h"

namespace app {

// The gateway's own attempts come ever more rarely. Who sees the window, or comes back into a network, has another
// soon.
void connect_when_network_returns(App&, toolkit::Context&);

}
