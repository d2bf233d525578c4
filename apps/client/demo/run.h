#pragma once

#include <limits>

#include "backend/command_queue.h"
#include "backend/link.h"
#include "net/task.h"

namespace demo {

// The value of `haste` for tests that don't depend on time: every answer comes at once, and nobody writes by
// themselves.
inline constexpr double AT_ONCE = std::numeric_limits<double>::infinity();

// Replaces the service: takes the same commands and sends the same events, without any network. Ends when the command
// queue is closed. `haste`: how much faster its people are than real ones.
net::Task<> run(backend::CommandQueue, backend::EventSender, double haste = 1);

}
