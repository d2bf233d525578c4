#pragma once

#include "backend/commands/relationships.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> send_friend_request_task(TaskContext, commands::SendFriendRequestByName);

}
