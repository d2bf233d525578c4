#pragma once

#include "backend/task_context.h"

namespace presence {
class Presence;
}

namespace backend {

// Asks for the settings when READY came without them. A custom emoji of the status needs the interface, which looks it
// up and sends the status once more.
net::Task<> read_account_settings_task(TaskContext, presence::Presence&);

}
