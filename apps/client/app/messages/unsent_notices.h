#pragma once

#include "app/app.h"

namespace app {

// In every frame. One notice names the places where a message hasn't left, until they are opened, and others the
// attached files that ended with the last run.
void tell_unsent(App&, toolkit::Context&);

}
