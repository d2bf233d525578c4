#pragma once

#include "app/app.h"

namespace app {

// The gateway retries less and less often by itself. This makes it try at once when the network returns, and every ten
// seconds or so while the window is shown.
void connect_when_network_returns(App&, toolkit::Context&);

}
