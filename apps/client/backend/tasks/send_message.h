#pragma once

#include <memory>

#include "backend/task_context.h"
#include "discord/model/message.h"
#include "discord/model/outgoing_message.h"

namespace backend {

// A message with its writer's latest text.
struct Outgoing : discord::model::OutgoingMessage {
  bool has_arrived = false;  // so it isn't sent again, whatever becomes of the answer
};

net::Task<ApiResult<discord::model::Message>> deliver(TaskContext, std::shared_ptr<const Outgoing>);

// Reports what the user has to know: a failure, or a captcha to solve.
net::Task<> send_message(TaskContext, std::shared_ptr<const Outgoing>);

}
