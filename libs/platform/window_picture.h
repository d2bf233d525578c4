#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace platform {

// The top left corner of an X11 window as the server holds it: 0xRRGGBB, row after row. None: it isn't on the screen,
// or not of 32-bit pixels. Waits for the server; any thread.
std::optional<std::vector<uint32_t>> read_window_corner(void* native_window, uint16_t width, uint16_t height);

}
