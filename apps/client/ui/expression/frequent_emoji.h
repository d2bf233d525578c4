#pragma once

#include <span>
#include <string>
#include <string_view>

#include "app/app.h"

// The standard emoji that one uses most. Both lists are good until the next use.
namespace ui::expression {

std::span<const std::string> frequent_emoji(App&, size_t most);  // as the account knows it, else as this machine does
std::span<const std::string> recent_emoji(App&, size_t most);    // on this machine, the last one first

void note_emoji_used(App&, std::string_view emoji);  // and saves

}
