#pragma once

#include "app/app.h"
#include "base/result.h"

namespace app {

// When the demo refuses a change it sends a notice, which isn't an error. True: it was a notice, and a toast shows it.
bool tell_demo_notice(App&, const base::Error&);

}
