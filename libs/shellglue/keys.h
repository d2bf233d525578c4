#pragma once

#include <cstdint>
#include <optional>

#include "toolkit/input.h"

namespace shellglue {

// The key at a place of the keyboard, whatever is printed on it. The numbers are SDL's scancodes.
std::optional<toolkit::Key> key_at_place(int scancode);

// The key by its meaning in the current layout; `keysym` is X11's.
std::optional<toolkit::Key> translate_key(uint64_t keysym);

// The character an X11 keysym stands for; 0: none.
char32_t character_of(uint64_t keysym);

}
