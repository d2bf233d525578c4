#pragma once

#include <string>

#include "backend/task_context.h"

namespace presence {
class Presence;
}

namespace backend {

// Reports that the login was refused. A new password ends the old login before its answer brings the new one, so this
// waits for such an answer.
template <class Event> net::Task<> tell_refusal(net::Turn securing, EventSender events, Event event) {
  const auto turn = co_await securing.take();
  events.send(std::move(event));
}

net::Task<> run_gateway_session(TaskContext, presence::Presence&, std::string token);

}
