#include "backend/queued_commands.h"

#include "backend/tasks/send_message.h"

namespace backend {

void queue_message(NetworkSide& side, commands::SendMessage&& send) {
  if (send.message.attachments.empty()) return side.sends.push({side.session, std::move(send)});
  net::spawn(send_message_task(side.session, std::move(send)));
}

void queue_invite(NetworkSide& side, commands::SendInvite&& invite) {
  side.sends.push({side.session, std::move(invite)});
}

}
