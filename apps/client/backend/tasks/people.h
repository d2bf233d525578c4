#pragma once

#include "backend/commands/relationships.h"
#include "backend/commands/servers.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> fetch_profile_task(TaskContext, commands::FetchProfile);
net::Task<> change_role_task(TaskContext, commands::ChangeMemberRole);
net::Task<> load_message_request_previews_task(TaskContext, commands::FetchMessageRequestData);
net::Task<> send_friend_request_task(TaskContext, commands::SendFriendRequestByName);
net::Task<> set_user_ignored_task(TaskContext, commands::SetIgnored);

}
