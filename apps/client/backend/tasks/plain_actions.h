#pragma once

#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "backend/commands/servers.h"
#include "backend/task_context.h"

// Commands that are one request each. When it succeeds the gateway tells what changed, so nobody waits for the answer.
namespace backend {

struct PlainAction {
  routes::Route<> route;
  const char* failure = nullptr;  // for the user, with {e}; null: nobody needs to know
  const char* success = nullptr;
};

PlainAction delete_message(const commands::DeleteMessage&);
PlainAction send_typing(const commands::SendTyping&);
PlainAction update_reaction(const commands::UpdateReaction&);
PlainAction delete_channel(const commands::DeleteChannel&);
PlainAction leave_server(const commands::LeaveServer&);

net::Task<> run_plain_action(TaskContext, PlainAction);

}
