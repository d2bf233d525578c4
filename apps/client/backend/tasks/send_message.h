#pragma once

#include <chrono>

#include "backend/task_context.h"
#include "discord/model/outgoing_message.h"

namespace backend {

// Reports what the user has to know: a failure, or a captcha to solve.
net::Task<> send_message(TaskContext, discord::model::OutgoingMessage, std::chrono::steady_clock::time_point written);

}
