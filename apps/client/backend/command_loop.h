#pragma once

#include "backend/command_queue.h"
#include "backend/link.h"

namespace backend {

// Takes one command at a time, in the order sent, and never waits for the network.
net::Task<> run_command_loop(CommandQueue, EventSender);

}
