#pragma once

#include "app/app.h"
#include "toolkit/types.h"

namespace app {

// For what loads ahead of a click. Asked in each pass with the pointer over `thing`: true once, when it has rested
// there for a moment. Rows that merely pass under it are never true.
bool comes_to_rest_on(App&, toolkit::Id thing);

}
