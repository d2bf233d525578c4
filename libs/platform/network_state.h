#pragma once

#include <cstdint>

namespace network_state {

// Counts how often the desktop has said that a network can be reached again.
uint32_t returns();

}
