/*
 * Builds what a client receives when a session starts: one payload with servers, conversations,
 * friends and read states, and the user's settings. The servers come from constant tables of
 * channels, while users and roles come from the shared people data. Times of last messages are
 * computed from the clock on each call, so the demo looks recently used whenever it starts. Ids
 * tie the parts together: read states, voice states and favourites name channels that have to
 * exist in the tables or among the conversations.
 */
#include "demo/data/ready.h"

#include <chrono>
#include <string_view>
#include <utility>

#include "demo/data/people.h"
#include "discord/model/channel.h"
#include "discord/model/permissions.h"
#include "discord/model/relationship.h"

namespace demo {
namespace {

using discord::model::ChannelType;
using namespace std::chrono_literals;

// A row without a parent stands at the top level, as the categories do.
struct ChannelRow {
  Snowflake id;
  ChannelType type;
  std::string_view name;
  std::optional<Snowflake> parent{};
  int32_t position = 0;
  bool written_in = false;  // a minute ago
};

// Positions count among channels with the same parent, so both categories and their children start
// from 0. The ids have to stay within 11 to 19, the range that guild_of assigns to this server.
constexpr ChannelRow LOUNGE_CHANNELS[] = {
    {{11}, ChannelType::Category, "Text Channels"},
    {{12}, ChannelType::Text, "general", Snowflake{11}, 0},
    {{13}, ChannelType::Text, "plindor-dev", Snowflake{11}, 1, true},
    {{14}, ChannelType::Text, "🔗・links", Snowflake{11}, 2},
    {{17}, ChannelType::Text, "gifs", Snowflake{11}, 3},
    {{18}, ChannelType::Text, "stickers", Snowflake{11}, 4},
    {{15}, ChannelType::Category, "Voice Channels", {}, 1},
    {{16}, ChannelType::Voice, "Hangout", Snowflake{15}, 0},
};
// Here guild_of expects 21 to 24; a fifth channel needs that range widened too.
constexpr ChannelRow CORNER_CHANNELS[] = {
    {{21}, ChannelType::Category, "Chat"},
    {{22}, ChannelType::Text, "chat", Snowflake{21}, 0, true},
    {{23}, ChannelType::Text, "themes", Snowflake{21}, 1},
    {{24}, ChannelType::Text, "mod-only", Snowflake{21}, 3},
};
constexpr Snowflake HANGOUT{16}, MODERATORS_ONLY{24};

// A permission is the number of a bit, not a mask: bits 10 and 11 give 1024 + 2048, so "3072". The
// shift starts from a 64-bit one because bit numbers may exceed 31. The sum is sent as text, since
// many JSON readers can't hold every 64-bit number exactly.
std::string permission_text(std::initializer_list<discord::model::Permission> permissions) {
  uint64_t bits = 0;
  for (const auto permission : permissions) bits |= uint64_t(1) << permission;
  return std::to_string(bits);
}

json::Value build_channel(const ChannelRow& row) {
  json::Value channel = json::object({{"id", row.id},
                                      {"type", int(row.type)},
                                      {"name", row.name},
                                      {"position", row.position},
                                      {"parent_id", row.parent},
                                      {"permission_overwrites", json::list()},
                                      {"last_message_id", nullptr}});
  // Gives the channel a message id newer than the "1" in its read state, which is what makes
  // plindor-dev unread.
  if (row.written_in) channel.set("last_message_id", snowflake_ago(1min));
  if (row.id == HANGOUT) channel.set("user_limit", 5);
  // The overwrite names the server's own id, which is also the id of its @everyone role. ME has no
  // other role there and doesn't own the server, so this denial decides whether ME sees the
  // channel.
  if (row.id == MODERATORS_ONLY) {
    channel.set("permission_overwrites",
                json::list({json::object({{"id", CORNER},
                                          {"type", 0},
                                          {"allow", "0"},
                                          {"deny", permission_text({discord::model::VIEW_CHANNEL})}})}));
  }
  return channel;
}

// @everyone has the server's id and holds all the permissions; the other roles add none and only
// bring a color, a position and perhaps an emoji.
json::Value build_roles(Snowflake guild) {
  json::Value roles = json::list();
  roles.push(
      json::object({{"id", guild},
                    {"name", "@everyone"},
                    {"permissions", permission_text({discord::model::VIEW_CHANNEL, discord::model::SEND_MESSAGES})},
                    {"position", 0}}));
  for (const MemberRole& role : member_roles()) {
    // An empty emoji is sent as null, so that it reads as absent and not as an emoji without
    // characters.
    roles.push(json::object({{"id", role.id_in(guild)},
                             {"name", role.name},
                             {"color", role.color},
                             {"position", role.position},
                             {"permissions", "0"},
                             {"unicode_emoji", role.emoji.empty() ? json::Value() : json::Value(role.emoji)}}));
  }
  return roles;
}

json::Value build_guild(Snowflake id, std::string_view name, Snowflake owner, std::span<const ChannelRow> rows) {
  json::Value channels = json::list();
  for (const ChannelRow& row : rows) channels.push(build_channel(row));
  return json::object({{"id", id},
                       {"name", name},
                       {"icon", nullptr},
                       {"owner_id", owner},
                       {"roles", build_roles(id)},
                       {"channels", std::move(channels)}});
}

// ME owns only the lounge. The voice state is added afterwards because build_guild knows nothing
// of who is in a call: Quill sits in Hangout.
json::Value build_guilds() {
  json::Value lounge = build_guild(LOUNGE, "Hive Lounge", ME, LOUNGE_CHANNELS);
  lounge.set("voice_states", json::list({json::object({{"user_id", QUILL}, {"channel_id", HANGOUT}})}));
  return json::list({std::move(lounge), build_guild(CORNER, "Modders Corner", PEBBLE, CORNER_CHANNELS)});
}

// The people are those other than ME, so a single one makes a direct conversation and two or more
// make a group. The age becomes the id of the last message: 2min gives an id from two minutes ago.
json::Value conversation(Snowflake id, std::initializer_list<Snowflake> people, std::chrono::milliseconds age) {
  json::Value recipients = json::list();
  for (const Snowflake person : people) recipients.push(build_user(person));
  const auto type = people.size() > 1 ? ChannelType::GroupDm : ChannelType::Dm;
  return json::object({{"id", id},
                       {"type", int(type)},
                       {"recipients", std::move(recipients)},
                       {"last_message_id", snowflake_ago(age)}});
}

// The ages differ, so sorting by last message gives a definite order: Pebble's conversation first,
// the service's, a day old, last.
json::Value build_private_channels() {
  json::Value group = conversation({31}, {PEBBLE, BRISTLE}, 2min);
  group.set("name", "party planning");
  json::Value request = conversation({34}, {BRISTLE}, 5min);
  request.set("is_message_request", true);
  return json::list({conversation({30}, {PEBBLE}, 1min), std::move(group), conversation({32}, {QUILL}, 10min),
                     conversation({33}, {SERVICE}, 24h), std::move(request)});
}

json::Value relationship(Snowflake user, int type) {
  return json::object({{"id", user}, {"type", type}, {"user", build_user(user)}});
}

// "1" as the last message read is older than any id that snowflake_ago gives for these channels,
// so they count as unread. The mentions are a separate number and aren't derived from messages.
json::Value unread(std::string_view channel, int mentions) {
  return json::object({{"id", channel}, {"last_message_id", "1"}, {"mention_count", mentions}});
}

}

json::Value build_ready_payload() {
  // One entry for each server that build_guilds returns; a third server would need a third. The
  // roles are empty because ME has no row among the member roles.
  const json::Value only_me = json::list({json::object({{"user_id", ME}, {"roles", json::list()}})});
  return json::object(
      {{"v", 9},
       {"user", build_user(ME)},
       {"session_id", "demo"},
       {"guilds", build_guilds()},
       {"private_channels", build_private_channels()},
       {"merged_members", json::list({only_me, only_me})},
       {"user_settings", json::object({})},
       {"read_state", json::list({unread("13", 2), unread("31", 1)})},
       {"presences", json::list({build_presence(PEBBLE), build_presence(QUILL), build_presence(BRISTLE)})},
       {"relationships", json::list({relationship(PEBBLE, int(RelationshipType::Friend)),
                                     relationship(QUILL, int(RelationshipType::Friend)),
                                     relationship(BRISTLE, int(RelationshipType::Incoming))})},
       {"sessions", json::list({json::object({{"session_id", "all"}, {"status", "online"}})})}});
}

// The status text and emoji repeat those that activities_of gives ME, and have to be changed in
// both places.
discord::settings_proto::UserSettings build_user_settings() {
  using discord::settings_proto::Favourite;
  constexpr Snowflake FAVOURITE_CHANNELS{900};  // a category that only exists in the favourites
  auto settings = discord::settings_proto::UserSettings::from_parts(
      {{.id = 1, .guild_ids = {LOUNGE, CORNER}, .name = "Hobby Stuff", .color = 0xE8590C}}, "online",
      {.text = "rewriting it from scratch", .emoji_name = "🐙"});
  // Channel 23 names the category 900 as its parent, so the category needs an entry of its own in
  // this list. Entries without a nickname leave it at its default.
  settings.favourites = {
      Favourite{.channel = {32}, .position = 0},
      Favourite{.channel = {12}, .nickname = "💬・talking", .position = 1},
      Favourite{.channel = FAVOURITE_CHANNELS, .nickname = "Channels", .position = 2, .is_category = true},
      Favourite{.channel = {23}, .parent = FAVOURITE_CHANNELS, .position = 3},
  };
  return settings;
}

}
