#pragma once

#include <optional>
#include <string_view>

#include "testing/signed_in.h"

// For what SignedIn::click doesn't reach. Of several controls with one name these mean the one drawn last: a tab's row
// rather than the sidebar's, a server's header rather than its icon in the rail.
namespace testing {

std::optional<toolkit::Rect> place_of(SignedIn&, std::string_view label);

// Turns the wheel until the control is clear of the window's edges and of the unsaved-changes bar.
void scroll_to(SignedIn&, std::string_view label);

void click_last(SignedIn&, std::string_view label);
void scroll_and_click(SignedIn&, std::string_view label);

}
