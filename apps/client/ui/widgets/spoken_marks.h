#pragma once

#include <cstdint>
#include <string>

namespace ui {

// What a row's dots and numbers mean, in words for a screen reader.
std::string spoken_marks(bool unread, uint32_t mentions);

// "🟢 #1ABC9C": a screen reader says "green circle" for the dot, in its own language.
std::string spoken_colour(uint32_t rgb);

}
