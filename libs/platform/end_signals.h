#pragma once

#include <functional>

namespace platform {

// From now on SIGTERM, SIGINT and SIGHUP don't end the process: `asked_to_end` is called, on a thread of its own.
// The same signal a second time still does, for a program that hangs. Once in a process.
void catch_end_signals(std::function<void(int signal)> asked_to_end);

}
