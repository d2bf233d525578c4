#pragma once

#include "net/task.h"

namespace net {

// Runs an event loop on this thread until `main_task` ends. Other tasks that still run then end, too.
void run_loop(Task<> main_task);

}
