#pragma once

#include <cstdint>
#include <optional>

namespace toolkit {

class Context;

// Files or words from another program that the user has let go over the window. That program may take its time to hand
// them over: an event::Arrival of this number brings them. It is there for one frame, and whoever takes them resets it.
std::optional<uint64_t>& dropped(Context&);

}
