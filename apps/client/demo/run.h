#pragma once

#include "backend/command_queue.h"
#include "backend/link.h"
#include "net/task.h"

namespace demo {

// Stands in for the service: takes the same commands and sends the same events, without any network. Ends with the
// last command. `haste`: how much faster its people are than real ones.
net::Task<> run(backend::CommandQueue, backend::EventSender, double haste = 1);

}
