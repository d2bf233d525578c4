#pragma once

#include <cstdint>
#include <optional>

namespace toolkit {

class Context;

// Files or text from another program that the user has dropped on the window. An event::Arrival with this number brings
// them later, since that program may take its time. The number is set for one frame; the code that takes the drop
// resets it.
std::optional<uint64_t>& dropped(Context&);

}
