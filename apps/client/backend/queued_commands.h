#pragma once

#include "backend/network_side.h"

// Commands that must reach the service in the order in which they were given.
namespace backend {

void queue_message(NetworkSide&, commands::SendMessage&&);
void withdraw_message(NetworkSide&, commands::WithdrawMessage&&);
void queue_invite(NetworkSide&, commands::SendInvite&&);

template <class Change> void queue_friend_change(NetworkSide& side, Change&& change) {
  side.friend_changes.push({side.session, std::move(change)});
}

}
