#pragma once

#include "app/app.h"
#include "toolkit/types.h"

namespace app {

// For loading something ahead of a click. Called in each pass with the pointer over `thing`: returns true once, when
// the pointer has rested there for a moment, and never for rows that merely pass under it.
bool comes_to_rest_on(App&, toolkit::Id thing);

}
