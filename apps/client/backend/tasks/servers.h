#pragma once

#include "backend/commands/servers.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> add_server_task(TaskContext, commands::AddServer);

}
