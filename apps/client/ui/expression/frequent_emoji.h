#pragma once

#include <span>
#include <string>
#include <string_view>

#include "app/app.h"

// The standard emoji that one used last, on this machine.
namespace ui::expression {

std::span<const std::string> frequent_emoji(App&, size_t most);  // good until the next use
void note_emoji_used(App&, std::string_view emoji);              // and saves

}
