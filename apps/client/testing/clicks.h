#pragma once

#include <optional>
#include <string_view>

#include "testing/signed_in.h"

// Clicks on controls that SignedIn::click doesn't reach. If several controls have the same name, these functions take
// the one drawn last: the row in a tab rather than in the sidebar, a server's header rather than its icon.
namespace testing {

std::optional<toolkit::Rect> place_of(SignedIn&, std::string_view label);

// Turns the wheel until the control is clear of the window's edges and of the unsaved-changes bar.
void scroll_to(SignedIn&, std::string_view label);

void click_last(SignedIn&, std::string_view label);
void scroll_and_click(SignedIn&, std::string_view label);

}
