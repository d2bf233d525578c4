/*
 * Answers commands about friends, member lists, invites and servers by sending the events that the
 * interface expects. Nothing is stored in World: a changed friendship exists only in the dispatch
 * that announces it. Adding a server is the one command here that is refused.
 */
#include "demo/server_answers.h"

#include "backend/events/relationships.h"
#include "backend/events/requests.h"
#include "base/json/reader.h"
#include "demo/data/profiles.h"
#include "demo/refusals.h"
#include "discord/model/relationship.h"

namespace demo {
namespace {

namespace events = backend::events;
using json::object, json::Value;

// Includes the whole user, so the interface can show somebody it hasn't seen before. A removal
// needs just the id.
Value friendship(Snowflake user) {
  return object({{"id", user}, {"type", int(RelationshipType::Friend)}, {"user", build_user(user)}});
}

}

void update_friend(const WorldRef& world, commands::UpdateFriend&& change) {
  if (change.add)
    dispatch(*world, "RELATIONSHIP_ADD", friendship(change.user));
  else
    dispatch(*world, "RELATIONSHIP_REMOVE", object({{"id", change.user}, {"type", int(RelationshipType::Friend)}}));
  // Sent after the dispatch, so the relationship has been announced when the change is reported as
  // done.
  world->events.send(events::FriendChangeDone{change.user});
}

void accept_friend_request(const WorldRef& world, commands::AcceptFriendRequest&& accepted) {
  dispatch(*world, "RELATIONSHIP_ADD", friendship(accepted.user));
}

// Only confirms the sending: no relationship is added, since a name alone gives no user to build.
void send_friend_request(const WorldRef& world, commands::SendFriendRequestByName&& request) {
  world->events.send(events::FriendRequestSent{std::move(request.name)});
}

void subscribe_member_list(const WorldRef& world, commands::SubscribeMemberList&& asked) {
  dispatch(*world, "GUILD_MEMBER_LIST_UPDATE", build_member_list(asked.guild));
}

void send_invite(const WorldRef& world, commands::SendInvite&& sent) {
  world->events.send(events::InviteSent{sent.user, {}});
}

void add_server(const WorldRef& world, commands::AddServer&& asked) {
  world->events.send(events::RequestDone{std::move(asked.key), std::unexpected(base::Error{nothing_changed()})});
}

}
