#pragma once

#include <cstdint>
#include <optional>

#include "toolkit/input.h"

namespace shellglue {

// Keys by the place where they are on the board, whatever is written on them. The numbers are SDL's scancodes.
std::optional<toolkit::Key> key_at_place(int scancode);

// Keys by what they mean in the current layout; `keysym` is X11's.
std::optional<toolkit::Key> translate_key(uint64_t keysym);

// The character an X11 keysym stands for; 0: none.
char32_t character_of(uint64_t keysym);

}
