#pragma once

#include <functional>

namespace platform {

// From now on SIGTERM, SIGINT and SIGHUP don't end the process, but call `asked_to_end` on a thread of its own. The
// same signal a second time does end it, in case the program hangs. Call this once in a process.
void catch_end_signals(std::function<void(int signal)> asked_to_end);

}
