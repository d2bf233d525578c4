#pragma once

#include <cstdint>
#include <string>

namespace ui {

// What a row's dots and numbers say, for somebody who hears it.
std::string spoken_marks(bool unread, uint32_t mentions);

}
