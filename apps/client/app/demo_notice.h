#pragma once

#include "app/app.h"
#include "base/result.h"

namespace app {

// The demo refuses a change with a notice, which is no error. True: it was that, and a toast tells it.
bool tell_demo_notice(App&, const base::Error&);

}
