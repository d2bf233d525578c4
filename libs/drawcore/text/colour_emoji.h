#pragma once

#include <string>
#include <string_view>

namespace drawcore::text {

// The coloured picture of an emoji, with tones, joined people and flags: a PNG file of 136 × 128 from the installed
// emoji font. Empty: it has none. Any thread.
std::string emoji_png(std::string_view cluster);

}
