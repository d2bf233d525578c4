#include "demo/server_answers.h"

#include "backend/events/relationships.h"
#include "backend/events/requests.h"
#include "backend/events/servers.h"
#include "base/json/reader.h"
#include "demo/data/profiles.h"
#include "demo/refusals.h"
#include "discord/addresses.h"
#include "discord/model/channel.h"
#include "discord/model/relationship.h"

namespace demo {
namespace {

namespace events = backend::events;
using json::list, json::object, json::Value;
using namespace std::chrono_literals;

Value friendship(Snowflake user) {
  return object({{"id", user}, {"type", int(RelationshipType::Friend)}, {"user", build_user(user)}});
}

template <class Record> Result<Record> read_record(const Value& value) {
  json::Reader reader(value);
  Record record;
  if (read(reader, record)) return record;
  return std::unexpected(base::Error{reader.error()});
}

net::Task<> fetch_profile_task(WorldRef world, commands::FetchProfile asked) {
  co_await pause(world, 200ms);
  world->events.send(events::ProfileLoaded{
      asked.user, asked.guild, read_record<discord::model::UserProfile>(build_profile(asked.user, asked.guild))});
}

}

void update_friend(const WorldRef& world, commands::UpdateFriend&& change) {
  if (change.add)
    dispatch(*world, "RELATIONSHIP_ADD", friendship(change.user));
  else
    dispatch(*world, "RELATIONSHIP_REMOVE", object({{"id", change.user}, {"type", int(RelationshipType::Friend)}}));
  world->events.send(events::FriendChangeDone{change.user});
}

void accept_friend_request(const WorldRef& world, commands::AcceptFriendRequest&& accepted) {
  dispatch(*world, "RELATIONSHIP_ADD", friendship(accepted.user));
}

void send_friend_request(const WorldRef& world, commands::SendFriendRequestByName&& request) {
  world->events.send(events::FriendRequestSent{std::move(request.name)});
}

void set_ignored(const WorldRef& world, commands::SetIgnored&& change) {
  world->events.send(events::RequestDone{std::move(change.key), {}});
}

void fetch_profile(const WorldRef& world, commands::FetchProfile&& asked) {
  net::spawn(fetch_profile_task(world, std::move(asked)));
}

void subscribe_member_list(const WorldRef& world, commands::SubscribeMemberList&& asked) {
  dispatch(*world, "GUILD_MEMBER_LIST_UPDATE", build_member_list(asked.guild));
}

void create_invite(const WorldRef& world, commands::CreateInvite&& asked) {
  world->events.send(
      events::InviteCreated{asked.channel, fmt::format("{}/invite/talverno-demo", discord::addresses::WEB)});
}

void send_invite(const WorldRef& world, commands::SendInvite&& sent) {
  world->events.send(events::InviteSent{sent.user, {}});
}

void add_server(const WorldRef& world, commands::AddServer&& asked) {
  world->events.send(events::RequestDone{std::move(asked.key), std::unexpected(base::Error{nothing_changed()})});
}

}
