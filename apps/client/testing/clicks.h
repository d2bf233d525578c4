#pragma once

#include <string_view>

#include "testing/signed_in.h"

// Clicks on what SignedIn::click doesn't reach.
namespace testing {

// For a control of a long page: turns the wheel until it is at the height of the window's middle, then clicks it.
void scroll_and_click(SignedIn&, std::string_view label);

// Of several controls with that name, the one drawn last: a server's header rather than its icon in the rail.
void click_last(SignedIn&, std::string_view label);

}
