#pragma once

#include <chrono>

#include "backend/commands/messages.h"
#include "backend/task_context.h"

namespace backend {

// Reports what the user has to know: a failure, or a captcha to solve.
net::Task<> send_message(TaskContext, discord::model::OutgoingMessage, std::chrono::steady_clock::time_point written);

net::Task<> send_message_task(TaskContext, commands::SendMessage);  // one with files: the others needn't wait for it

}
