#pragma once

#include <span>
#include <string>
#include <string_view>

#include "app/app.h"

// The standard emoji that the user picks most. Both lists are good until the next note_emoji_used.
namespace ui::expression {

std::span<const std::string> frequent_emoji(App&, size_t most);  // counted by the account, else the recent ones
std::span<const std::string> recent_emoji(App&, size_t most);    // on this machine, the last one first

void note_emoji_used(App&, std::string_view emoji);  // and saves

}
