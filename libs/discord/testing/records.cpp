#include "discord/testing/records.h"

#include <algorithm>
#include <cctype>
#include <ranges>

#include <fmt/format.h>

#include "discord/testing/collection.h"
#include "discord/testing/hosts.h"
#include "discord/testing/routes.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

json::Value thread_records(const World& world, const Guild& guild, Snowflake viewer) {
  json::Value records = json::list();
  for (const auto& [id, channel] : world.channels)
    if (channel.guild == guild.id && channel.record.has("thread_metadata") &&
        !channel.record["thread_metadata"]["archived"].boolean())
      records.push(thread_record(channel, viewer));
  return records;
}

json::Value read_state_records(const World& world, const Person& me) {
  json::Value records = json::list();
  for (const auto& [id, channel] : world.channels) {
    const auto last = me.last_read.find(id);
    const auto mentions = me.mentions.find(id);
    if (last == me.last_read.end() && mentions == me.mentions.end()) continue;
    records.push(json::object({{"id", id},
                               {"last_message_id", last == me.last_read.end() ? Snowflake{} : last->second},
                               {"mention_count", mentions == me.mentions.end() ? 0 : mentions->second}}));
  }
  return records;
}

}

json::Value user_record(const Person& person) {
  return merged(json::object({{"id", person.id},
                              {"username", person.name},
                              {"global_name", nullptr},
                              {"discriminator", "0"},
                              {"avatar", nullptr},
                              {"public_flags", 0},
                              {"flags", 0},
                              {"primary_guild", nullptr}}),
                person.user);
}

json::Value presence_record(const Person& person) {
  const bool is_online = !person.presence.is_null() && person.presence["status"].text() != "invisible";
  return json::object(
      {{"user", json::object({{"id", person.id}})},
       {"status", is_online ? person.presence["status"] : json::Value("offline")},
       {"activities", is_online ? person.presence["activities"] : json::list()},
       {"client_status", is_online ? json::object({{"desktop", person.presence["status"]}}) : json::object({})}});
}

json::Value member_record(const World& world, const Guild& guild, Snowflake person) {
  return merged(guild.members.at(person), json::object({{"user", user_record(world.people.at(person))}}));
}

json::Value role_records(const Guild& guild) {
  json::Value records = json::list();
  for (const auto& [id, role] : guild.roles) records.push(role);
  return records;
}

json::Value channel_records(const World& world, const Guild& guild) {
  json::Value records = json::list();
  for (const auto& [id, channel] : world.channels)
    if (channel.guild == guild.id && !channel.record.has("thread_metadata")) records.push(channel.record);
  return records;
}

bool is_in_thread(const Channel& thread, Snowflake person) {
  const auto members = thread.documents.find("members");
  return members != thread.documents.end() && members->second.has(to_string(person));
}

json::Value thread_record(const Channel& thread, Snowflake viewer) {
  if (!is_in_thread(thread, viewer)) return thread.record;
  return merged(thread.record, json::object({{"member", thread.documents.at("members")[to_string(viewer)]}}));
}

json::Value conversation_record(const World& world, const Channel& channel, Snowflake viewer) {
  json::Value others = json::list();
  for (const Snowflake person : channel.people)
    if (person != viewer) others.push(user_record(world.people.at(person)));
  json::Value record = merged(channel.record, json::object({{"recipients", std::move(others)}}));
  const auto requests = channel.documents.find("requests");
  if (requests == channel.documents.end() || !requests->second.has(to_string(viewer))) return record;
  return merged(std::move(record), requests->second[to_string(viewer)]);
}

json::Value relationship_record(const World& world, const Person& whose, Snowflake other) {
  const auto details = whose.documents.find("relationship " + to_string(other));
  return merged(json::object({{"id", other},
                              {"type", int(relationship(whose, other))},
                              {"nickname", nullptr},
                              {"user_ignored", false},
                              {"user", user_record(world.people.at(other))}}),
                details == whose.documents.end() ? json::Value() : details->second);
}

bool is_closed_for(const Channel& conversation, Snowflake person) {
  const auto closed = conversation.documents.find("closed");
  return closed != conversation.documents.end() && closed->second.has(to_string(person));
}

json::Value guild_record(const Guild& guild) {
  json::Value record = merged(guild.record, json::object({{"roles", role_records(guild)}}));
  for (const Subject* subject : subjects())
    for (const Collection* collection : subject->collections) {
      if (!collection->is_in_guild_record) continue;
      const auto kept = guild.collections.find(collection->name);
      record.set(std::string(collection->name), kept == guild.collections.end() ? json::list() : kept->second);
    }
  return record;
}

json::Value joined_guild_record(World& world, const Guild& guild, Snowflake member) {
  json::Value record =
      merged(guild_record(guild), json::object({{"channels", channel_records(world, guild)},
                                                {"threads", thread_records(world, guild, member)},
                                                {"members", json::list({member_record(world, guild, member)})},
                                                {"member_count", guild.members.size()},
                                                {"joined_at", guild.members.at(member)["joined_at"]}}));
  for (const Subject* subject : subjects())
    if (subject->add_to_guild) subject->add_to_guild(world, guild, record);
  return record;
}

json::Value ready(World& world, const Person& me, std::string_view session) {
  json::Value guilds = json::list(), mine = json::list(), users = json::list(), conversations = json::list();
  json::Value relationships = json::list(), presences = json::list();
  const auto is_open = [&](const Channel& channel) {
    return std::ranges::count(channel.people, me.id) && !is_closed_for(channel, me.id);
  };
  const auto talks_with = [&](Snowflake id) {
    return std::ranges::any_of(world.channels | std::views::values, [&](const Channel& channel) {
      return is_open(channel) && std::ranges::count(channel.people, id);
    });
  };
  for (const auto& [id, guild] : world.guilds) {
    if (!guild.members.contains(me.id)) continue;
    guilds.push(joined_guild_record(world, guild, me.id));
    mine.push(json::list({merged(guild.members.at(me.id), json::object({{"user_id", me.id}}))}));
  }
  for (const auto& [id, person] : world.people) {
    if (id == me.id) continue;
    presences.push(presence_record(person));
    const bool is_related = relationship_record(world, me, id)["type"].integer() != 0;
    if (is_related || talks_with(id)) users.push(user_record(person));
  }
  for (const auto& [id, channel] : world.channels)
    if (is_open(channel)) conversations.push(conversation_record(world, channel, me.id));
  for (const auto& [id, person] : world.people)
    if (const json::Value record = relationship_record(world, me, id);
        record["type"].integer() != 0 || record["user_ignored"].boolean())
      relationships.push(record);
  const auto settings = me.settings.find(1);
  json::Value payload =
      json::object({{"v", 9},
                    {"user", user_record(me)},
                    {"session_id", session},
                    {"resume_gateway_url", fmt::format("wss://{}", RESUMING_HOST)},
                    {"guilds", std::move(guilds)},
                    {"private_channels", std::move(conversations)},
                    {"users", std::move(users)},
                    {"relationships", std::move(relationships)},
                    {"read_state", read_state_records(world, me)},
                    {"user_settings_proto", settings == me.settings.end() ? "" : settings->second},
                    {"sessions", json::list({json::object({{"session_id", session}, {"status", "online"}})})},
                    {"presences", std::move(presences)},
                    {"merged_members", std::move(mine)}});
  for (const Subject* subject : subjects())
    if (subject->add_to_ready) subject->add_to_ready(world, me, payload);
  return payload;
}

json::Value ready_supplemental(World& world, const Person& me) {
  json::Value guilds = json::list(), nothing_each = json::list();
  for (const auto& [id, guild] : world.guilds) {
    if (!guild.members.contains(me.id)) continue;
    guilds.push(json::object({{"id", id}, {"voice_states", voice_state_records(world, guild)}}));
    nothing_each.push(json::list());
  }
  return json::object({{"guilds", std::move(guilds)},
                       {"merged_members", nothing_each},
                       {"merged_presences", json::object({{"guilds", nothing_each}, {"friends", json::list()}})},
                       {"lazy_private_channels", json::list()}});
}

bool is_called(const json::Value& record, std::string_view query) {
  const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
  const auto holds = [&](const json::Value& name) { return !std::ranges::search(name.text(), query, same).empty(); };
  return query.empty() || holds(record["user"]["username"]) || holds(record["user"]["global_name"]) ||
         holds(record["nick"]);
}

}
