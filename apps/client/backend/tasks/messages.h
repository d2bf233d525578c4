#pragma once

#include "backend/commands/media.h"
#include "backend/commands/messages.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> fetch_messages_task(TaskContext, commands::FetchMessages);
net::Task<> slow_mode_changed_task(TaskContext, commands::SlowModeChanged);
net::Task<> send_typing_task(TaskContext, commands::SendTyping);
net::Task<> edit_message_task(TaskContext, commands::EditMessage);
net::Task<> fetch_sound_task(TaskContext, commands::FetchSound);

}
