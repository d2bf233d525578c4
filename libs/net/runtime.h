#pragma once

#include "net/task.h"

namespace net {

// Turns an event loop on this thread until `main_task` ends. What still runs then ends with it.
void run_loop(Task<> main_task);

}
