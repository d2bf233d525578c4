#include "discord/testing/world.h"

#include <algorithm>
#include <chrono>

#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace discord::testing {
namespace {

constexpr int CATEGORY = 4, TEXT = 0, VOICE = 2;

struct ChannelRow {
  Snowflake id;
  int type;
  std::string_view name;
  Snowflake category{};
};
struct GuildRow {
  Snowflake id;
  std::string_view name;
  std::vector<ChannelRow> channels;
};

const std::vector<GuildRow>& guilds() {
  static const std::vector<GuildRow> GUILDS = {
      {{100},
       "Kitchen Table",
       {{{110}, CATEGORY, "Text Channels"},
        {{111}, TEXT, "general", {110}},
        {{112}, TEXT, "recipes", {110}},
        {{120}, CATEGORY, "Voice Channels"},
        {{121}, VOICE, "Lounge", {120}}}},
      {{200}, "Workshop", {{{211}, TEXT, "plans"}, {{212}, TEXT, "tools"}}},
  };
  return GUILDS;
}

json::Value channel_record(const ChannelRow& row, int position) {
  json::Value record = json::object({{"id", row.id},
                                     {"type", row.type},
                                     {"name", row.name},
                                     {"position", position},
                                     {"parent_id", nullptr},
                                     {"permission_overwrites", json::list()},
                                     {"last_message_id", nullptr}});
  if (row.category.value) record.set("parent_id", row.category);
  return record;
}

json::Value member_record(const Person& person) {
  return json::object({{"user", user_record(person)},
                       {"user_id", person.id},
                       {"roles", json::list()},
                       {"joined_at", "2026-01-01T00:00:00.000000+00:00"}});
}

json::Value presence_record(const Person& person) {
  const bool online = !person.presence.is_null();
  return json::object({{"user", json::object({{"id", person.id}})},
                       {"status", online ? person.presence["status"] : json::Value("offline")},
                       {"activities", online ? person.presence["activities"] : json::list()},
                       {"client_status", json::object({})}});
}

json::Value guild_record(const World& world, const GuildRow& row) {
  constexpr const char* VIEW_SEND_AND_REACT = "2251799813803072";
  json::Value channels = json::list();
  for (const ChannelRow& channel : row.channels) channels.push(world.channels.at(channel.id).record);
  return json::object(
      {{"id", row.id},
       {"name", row.name},
       {"icon", nullptr},
       {"owner_id", world.people.empty() ? Snowflake{1} : world.people.begin()->first},
       {"member_count", world.people.size()},
       {"roles", json::list({json::object(
                     {{"id", row.id}, {"name", "@everyone"}, {"permissions", VIEW_SEND_AND_REACT}, {"position", 0}})})},
       {"channels", std::move(channels)}});
}

}

json::Value user_record(const Person& person) {
  return json::object({{"id", person.id},
                       {"username", person.name},
                       {"global_name", nullptr},
                       {"discriminator", "0"},
                       {"avatar", nullptr}});
}

World::World() {
  for (const GuildRow& guild : guilds()) {
    int position = 0;
    for (const ChannelRow& row : guild.channels) channels[row.id] = {channel_record(row, position++), guild.id, {}, {}};
  }
}

Snowflake World::new_id() {
  using namespace std::chrono;
  const auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
  last_id_ = std::max(last_id_ + 1, model::snowflake_at(now).value);
  return {last_id_};
}

// Whoever reads a token finds the account's id in its first part.
Person& World::add_person(std::string name, std::string password) {
  const Snowflake id = new_id();
  Person& person = people[id];
  person.id = id;
  person.name = std::move(name);
  person.password = std::move(password);
  person.token = text::base64(to_string(id)) + "." + text::random_hex(16);
  return person;
}

Person* World::person_by_token(std::string_view token) {
  const auto found = std::ranges::find_if(people, [&](const auto& entry) { return entry.second.token == token; });
  return found == people.end() ? nullptr : &found->second;
}

Person* World::person_by_name(std::string_view name) {
  const auto found = std::ranges::find_if(people, [&](const auto& entry) { return entry.second.name == name; });
  return found == people.end() ? nullptr : &found->second;
}

std::set<Snowflake> World::guild_ids() const {
  std::set<Snowflake> known;
  for (const auto& [id, channel] : channels)
    if (channel.guild) known.insert(*channel.guild);
  return known;
}

json::Value World::ready(const Person& me, std::string_view session) const {
  json::Value servers = json::list(), mine = json::list(), users = json::list(), conversations = json::list();
  json::Value relationships = json::list(), read = json::list(), presences = json::list();
  for (const GuildRow& row : guilds()) {
    servers.push(guild_record(*this, row));
    mine.push(json::list({member_record(me)}));
  }
  for (const auto& [id, person] : people) {
    if (id == me.id) continue;
    users.push(user_record(person));
    presences.push(presence_record(person));
  }
  for (const auto& [id, channel] : channels)
    if (!channel.guild && sees(me, channel)) conversations.push(conversation(channel, me.id));
  for (const auto& [id, type] : me.relationships)
    relationships.push(json::object({{"id", id}, {"type", type}, {"user", user_record(people.at(id))}}));
  for (const auto& [channel, message] : me.last_read)
    read.push(json::object({{"id", channel}, {"last_message_id", message}, {"mention_count", 0}}));
  const auto settings = me.settings.find(1);
  return json::object({{"v", 9},
                       {"user", user_record(me)},
                       {"session_id", session},
                       {"guilds", std::move(servers)},
                       {"private_channels", std::move(conversations)},
                       {"users", std::move(users)},
                       {"relationships", std::move(relationships)},
                       {"read_state", std::move(read)},
                       {"user_guild_settings", json::object({{"entries", json::list()}})},
                       {"user_settings_proto", settings == me.settings.end() ? "" : settings->second},
                       {"sessions", json::list({json::object({{"session_id", session}, {"status", "online"}})})},
                       {"presences", std::move(presences)},
                       {"merged_members", std::move(mine)}});
}

json::Value World::conversation(const Channel& channel, Snowflake viewer) const {
  json::Value record = channel.record, others = json::list();
  for (const Snowflake person : channel.people)
    if (person != viewer) others.push(user_record(people.at(person)));
  record.set("recipients", std::move(others));
  return record;
}

json::Value World::ready_supplemental() const {
  json::Value servers = json::list(), members = json::list(), presences = json::list();
  for (const GuildRow& row : guilds()) {
    servers.push(json::object({{"id", row.id}, {"voice_states", json::list()}}));
    members.push(json::list());
    presences.push(json::list());
  }
  return json::object(
      {{"guilds", std::move(servers)},
       {"merged_members", std::move(members)},
       {"merged_presences", json::object({{"guilds", std::move(presences)}, {"friends", json::list()}})},
       {"lazy_private_channels", json::list()}});
}

json::Value World::members(Snowflake guild, const std::vector<Snowflake>& wanted) const {
  json::Value list = json::list(), presences = json::list();
  for (const auto& [id, person] : people) {
    if (!wanted.empty() && std::ranges::find(wanted, id) == wanted.end()) continue;
    list.push(member_record(person));
    presences.push(presence_record(person));
  }
  return json::object({{"guild_id", guild},
                       {"members", std::move(list)},
                       {"presences", std::move(presences)},
                       {"chunk_index", 0},
                       {"chunk_count", 1}});
}

json::Value World::member_list(Snowflake guild) const {
  const auto is_online = [](const auto& entry) { return !entry.second.presence.is_null(); };
  const auto online = size_t(std::ranges::count_if(people, is_online));
  json::Value groups = json::list(), items = json::list();
  for (const bool wanted : {true, false}) {
    const size_t count = wanted ? online : people.size() - online;
    if (count == 0) continue;
    const json::Value group = json::object({{"id", wanted ? "online" : "offline"}, {"count", count}});
    groups.push(group);
    items.push(json::object({{"group", group}}));
    for (const auto& entry : people) {
      if (is_online(entry) != wanted) continue;
      json::Value member = member_record(entry.second);
      member.set("presence", presence_record(entry.second));
      items.push(json::object({{"member", std::move(member)}}));
    }
  }
  return json::object(
      {{"guild_id", guild},
       {"id", "everyone"},
       {"member_count", people.size()},
       {"online_count", online},
       {"groups", std::move(groups)},
       {"ops", json::list({json::object({{"op", "SYNC"}, {"range", json::list({0, 99})}, {"items", items}})})}});
}

bool World::sees(const Person& person, const Channel& channel) const {
  return channel.guild || std::ranges::find(channel.people, person.id) != channel.people.end();
}

void World::tell_channel(const Channel& channel, std::string_view name, const json::Value& data) {
  for (const auto& [id, person] : people)
    if (sees(person, channel)) tell(id, name, data);
}

void World::tell_all(std::string_view name, const json::Value& data, Snowflake but) {
  for (const auto& [id, person] : people)
    if (id != but) tell(id, name, data);
}

}
