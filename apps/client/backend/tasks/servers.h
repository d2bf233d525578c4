#pragma once

#include "backend/commands/servers.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> add_server_task(TaskContext, commands::AddServer);
net::Task<> delete_channel_task(TaskContext, commands::DeleteChannel);
net::Task<> create_invite_task(TaskContext, commands::CreateInvite);

}
