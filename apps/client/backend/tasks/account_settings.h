#pragma once

#include "backend/task_context.h"

namespace backend {

// Asks for the settings when READY came without them.
net::Task<> read_account_settings_task(TaskContext);

}
