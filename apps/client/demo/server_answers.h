/*
 * Declares the handlers that the demo runs for commands about relationships and servers. Each
 * takes the shared World and an rvalue of its command, so it may move names and keys out of it.
 * They return nothing; their results arrive as events.
 */
#pragma once

#include "backend/commands/relationships.h"
#include "backend/commands/servers.h"
#include "demo/world.h"

// Answers commands about friends, private conversations and servers.
namespace demo {

namespace commands = backend::commands;

void update_friend(const WorldRef&, commands::UpdateFriend&&);
void accept_friend_request(const WorldRef&, commands::AcceptFriendRequest&&);
void send_friend_request(const WorldRef&, commands::SendFriendRequestByName&&);

void subscribe_member_list(const WorldRef&, commands::SubscribeMemberList&&);
void send_invite(const WorldRef&, commands::SendInvite&&);
void add_server(const WorldRef&, commands::AddServer&&);

}
