#pragma once

#include <cstdint>
#include <string>

namespace ui {

// What a row's dots and numbers say, for somebody who hears it.
std::string spoken_marks(bool unread, uint32_t mentions);

// "🟢 #1ABC9C": speech knows the dot as a green circle, in its own language.
std::string spoken_colour(uint32_t rgb);

}
