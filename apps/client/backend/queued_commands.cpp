#include "backend/queued_commands.h"

namespace backend {

void queue_message(NetworkSide& side, commands::SendMessage&& send) {
  side.sends.push({side.session, std::move(send)});
}

void withdraw_message(NetworkSide& side, commands::WithdrawMessage&& gone) {
  side.sends.push({side.session, std::move(gone)});
}

void queue_invite(NetworkSide& side, commands::SendInvite&& invite) {
  side.sends.push({side.session, std::move(invite)});
}

}
