#pragma once

#include "testing/signed_in.h"

namespace testing {

// Opens the list of every select box in that layer, and every submenu with its own submenus. Checks that each is
// visible and inside the window, and that Escape closes only the select box's list. The last submenu stays open.
void open_every_list(SignedIn&, toolkit::Id layer);

}
