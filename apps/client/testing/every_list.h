#pragma once

#include "testing/signed_in.h"

namespace testing {

// Opens the list of each select box in that layer, and each submenu with those below it. Checks that it shows and lies
// inside the window, and that Escape closes a select's list and nothing else. The last submenu stays open.
void open_every_list(SignedIn&, toolkit::Id layer);

}
