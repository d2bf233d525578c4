#pragma once

#include <limits>

#include "backend/command_queue.h"
#include "backend/link.h"
#include "net/task.h"

namespace demo {

// The haste of a test that knows no time: every answer comes at once, and nobody writes unasked.
inline constexpr double AT_ONCE = std::numeric_limits<double>::infinity();

// Stands in for the service: takes the same commands and sends the same events, without any network. Ends with the
// last command. `haste`: how much faster its people are than real ones.
net::Task<> run(backend::CommandQueue, backend::EventSender, double haste = 1);

}
