#pragma once

#include <cstdint>

namespace network_state {

// How often the desktop has reported that a network can be reached again.
uint32_t returns();

}
