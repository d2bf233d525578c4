#pragma once

#include <string>

struct sd_bus;

namespace screen_reader {

// Of the bus on which screen readers are; empty: there is none. By the environment, the session or the X server.
std::string readers_address(sd_bus* session);

}
