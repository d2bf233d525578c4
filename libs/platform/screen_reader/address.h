#pragma once

#include <string>

struct sd_bus;

namespace screen_reader {

// The address of the bus on which screen readers listen. The environment, the session or the X server names it. Empty:
// there is none.
std::string readers_address(sd_bus* session);

}
