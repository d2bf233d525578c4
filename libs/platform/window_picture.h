#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace platform {

// The pixels in the top left corner of an X11 window, read from the server: 0xRRGGBB, row after row. None: the window
// isn't on the screen, or doesn't have 32-bit pixels. Waits for the server; any thread.
std::optional<std::vector<uint32_t>> read_window_corner(void* native_window, uint16_t width, uint16_t height);

}
