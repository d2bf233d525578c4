#pragma once

#include <variant>

#include "backend/commands/messages.h"
#include "backend/task_context.h"

// The messages of a channel leave one after another, in the order in which they were written. No channel waits for
// another, so a rate limit holds up only its own; and none waits for a message with files.
namespace backend {

struct SendJob {
  TaskContext session;  // the writer's: a change of accounts meanwhile doesn't matter
  std::variant<commands::SendMessage, commands::CorrectMessage, commands::MessageArrived, commands::WithdrawMessage>
      what;
};

using SendQueue = net::Queue<SendJob>;

net::Task<> run_send_queue(SendQueue);

}
