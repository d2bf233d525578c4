#include <algorithm>

#include "discord/model/channel.h"
#include "discord/model/message_type.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using model::ChannelType;

// The other person hears of a direct conversation only with its first message.
Answer open(Call& call) {
  World& world = call.world;
  const Snowflake me = call.me->id;
  std::vector<Snowflake> people{me};
  for (const Value& id : call.body["recipients"].items()) people.push_back(id_of(id));
  std::ranges::sort(people);
  for (const Snowflake id : people)
    if (!world.people.contains(id)) return error(400, "Invalid Recipient(s)", 50033);
  const bool is_direct = people.size() == 2;
  const auto is_it = [&](const auto& entry) {  // a group may have two people, too
    return entry.second.people == people && entry.second.record["type"] == Value(int(ChannelType::Dm));
  };
  const auto known = std::ranges::find_if(world.channels, is_it);
  if (is_direct && known != world.channels.end()) {
    if (is_closed_for(known->second, me)) open_conversation(world, known->second, me);
    return ok(conversation_record(world, known->second, me));
  }
  const Snowflake id = new_id();
  Channel& channel = world.channels[id] = {.id = id, .people = people};
  channel.record = object(
      {{"id", id}, {"type", int(is_direct ? ChannelType::Dm : ChannelType::GroupDm)}, {"last_message_id", nullptr}});
  if (!is_direct)
    channel.record = merged(channel.record, object({{"owner_id", me}, {"name", nullptr}, {"icon", nullptr}}));
  for (const Snowflake person : people)
    if (is_direct && person != me)
      channel.documents["closed"].set(to_string(person), true);
    else
      open_conversation(world, channel, person);
  return ok(conversation_record(world, channel, me));
}

Answer add_recipient(Call& call) {
  constexpr size_t MOST_PEOPLE = 10;
  Channel& group = call.channel();
  const Person& added = call.person(1);
  require(!group.guild && group.people.size() < MOST_PEOPLE);
  if (std::ranges::count(group.people, added.id)) return done();
  for (const Snowflake person : group.people)
    call.world.tell(person, "CHANNEL_RECIPIENT_ADD", object({{"channel_id", group.id}, {"user", user_record(added)}}));
  group.people.push_back(added.id);
  group.documents["came later"].set(to_string(added.id), true);
  call.world.tell(added.id, "CHANNEL_CREATE", conversation_record(call.world, group, added.id));
  post_message(
      call.world, group, *call.me,
      object({{"type", model::message_type::RECIPIENT_ADDED}, {"mentions", json::list({user_record(added)})}}));
  return done();
}

Answer remove_recipient(Call& call) {
  Channel& group = call.channel();
  const Person& removed = call.person(1);
  require(!group.guild && std::ranges::count(group.people, removed.id));
  if (id_of(group.record["owner_id"]) != call.me->id) refuse(403, "Missing Permissions", 50013);
  leave_group(call.world, group, removed.id);
  post_message(
      call.world, group, *call.me,
      object({{"type", model::message_type::RECIPIENT_REMOVED}, {"mentions", json::list({user_record(removed)})}}));
  return done();
}

Answer accept_request(Call& call) {
  Channel& channel = call.channel();
  channel.documents["requests"].remove(to_string(call.me->id));
  const Value record = conversation_record(call.world, channel, call.me->id);
  call.world.tell(call.me->id, "CHANNEL_UPDATE", record);
  return ok(record);
}

Answer decline_request(Call& call) {
  Channel& channel = call.channel();
  const Value record = conversation_record(call.world, channel, call.me->id);
  channel.documents["requests"].remove(to_string(call.me->id));
  close_conversation(call.world, channel, call.me->id);
  return ok(record);
}

Answer previews(Call& call) {
  Value list = json::list();
  for (const auto& [id, channel] : call.world.channels)
    if (std::ranges::count(channel.people, call.me->id) && !channel.messages.empty() &&
        call.request.path.contains("channel_ids=" + to_string(id)))
      list.push(object({{"channel_id", id}, {"message_preview", channel.messages.back()}}));
  return ok(list);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/users/@me/channels", open},
    {"PUT", "/channels/:/recipients/:", add_recipient},
    {"DELETE", "/channels/:/recipients/:", remove_recipient},
    {"PUT", "/channels/:/recipients/@me", accept_request},
    {"DELETE", "/channels/:/recipients/@me", decline_request},
    {"GET", "/users/@me/message-requests/supplemental-data", previews},
};
// clang-format on

}

extern const Subject CONVERSATIONS{.routes = ROUTES};

}
