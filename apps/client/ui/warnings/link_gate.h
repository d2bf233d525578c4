#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"

// Link checks. Every address that a frame wants to open passes here: only web addresses leave, and unknown sites after
// a question.
namespace ui::warnings {

std::optional<std::string> link_host(std::string_view address);  // lower case, without dots at its end

void check_link(App&, toolkit::Context&);  // the last step of a frame: actions open links too
void draw_link_warning(App&, toolkit::Context&);

}
