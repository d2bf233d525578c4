#include "discord/testing/furniture.h"

#include "discord/model/channel.h"
#include "discord/testing/edits.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object;
using model::ChannelType;
using enum model::Permission;

struct ChannelRow {
  Snowflake guild, id;
  ChannelType type;
  std::string_view name;
  std::optional<Snowflake> category{};
};
constexpr ChannelRow FIRST_CHANNELS[] = {
    {KITCHEN, TEXT_CHANNELS, ChannelType::Category, "Text Channels"},
    {KITCHEN, GENERAL, ChannelType::Text, "general", TEXT_CHANNELS},
    {KITCHEN, RECIPES, ChannelType::Text, "recipes", TEXT_CHANNELS},
    {KITCHEN, VOICE_CHANNELS, ChannelType::Category, "Voice Channels"},
    {KITCHEN, LOUNGE, ChannelType::Voice, "Lounge", VOICE_CHANNELS},
    {WORKSHOP, {211}, ChannelType::Text, "plans"},
    {WORKSHOP, {212}, ChannelType::Text, "tools"},
};

Channel& add(World& world, const ChannelRow& row) {
  return add_channel(
      world, world.guilds.at(row.guild),
      object({{"id", row.id}, {"type", int(row.type)}, {"name", row.name}, {"parent_id", row.category}}));
}

void furnish_roles(World& world, Guild& kitchen) {
  const json::Value moderating = permission_bits(
      {KICK_MEMBERS, BAN_MEMBERS, VIEW_AUDIT_LOG, MANAGE_MESSAGES, MANAGE_NICKNAMES, MANAGE_ROLES, MODERATE_MEMBERS});
  add_role(world, kitchen,
           object({{"id", MODERATORS},
                   {"name", "Moderators"},
                   {"color", 0x3498DB},
                   {"hoist", true},
                   {"position", 3},
                   {"permissions", moderating}}));
  add_role(world, kitchen,
           object({{"id", COOKS}, {"name", "Cooks"}, {"color", 0xE67E22}, {"mentionable", true}, {"position", 2}}));
  add_role(world, kitchen, object({{"id", GUESTS}, {"name", "Guests"}, {"position", 1}}));
}

void furnish_people(World& world, Guild& kitchen) {
  struct Row {
    const char *name, *display_name, *status;
    Snowflake role;
  };
  constexpr Row OTHERS[] = {{"cleo", "Cleo Marsh", "online", MODERATORS},
                            {"dan", "Dan Okafor", "idle", COOKS},
                            {"eve", "Eve", nullptr, GUESTS}};
  for (const char* name : {"ana", "ben"}) add_resident(world, name, name);
  for (const auto& [name, display_name, status, role] : OTHERS) {
    Person& person = world.add_person(name, name);
    person.user.set("global_name", display_name);
    if (status) person.presence = object({{"status", status}, {"activities", json::list()}});
    add_member(world, kitchen, person.id, {role});
  }
  world.add_person("finn", "finn");
}

void furnish_channels(World& world) {
  change_channel(world, world.channels.at(GENERAL), object({{"topic", "Whatever is on the table"}}));
  const json::Value tags =
      json::list({object({{"name", "Baking"}}), object({{"name", "Solved"}, {"moderated", true}})});
  change_channel(world, add(world, {KITCHEN, QUESTIONS, ChannelType::Forum, "questions", TEXT_CHANNELS}),
                 object({{"available_tags", tags}}));
  const json::Value view = permission_bits({VIEW_CHANNEL});
  const json::Value lock =
      json::list({object({{"id", KITCHEN}, {"deny", view}}), object({{"id", MODERATORS}, {"allow", view}})});
  change_channel(world, add(world, {KITCHEN, PANTRY, ChannelType::Text, "pantry", TEXT_CHANNELS}),
                 object({{"permission_overwrites", lock}}));
}

}

void lay_out(World& world) {
  add_guild(world, object({{"id", KITCHEN}, {"name", "Kitchen Table"}, {"system_channel_id", GENERAL}}));
  add_guild(world, object({{"id", WORKSHOP}, {"name", "Workshop"}}));
  for (const ChannelRow& row : FIRST_CHANNELS) add(world, row);
}

Person& add_resident(World& world, std::string name, std::string password) {
  Person& person = world.add_person(std::move(name), std::move(password));
  // Clients show the server that was joined last on top. This must be the kitchen, even if the two joins fall into
  // different seconds.
  for (const Snowflake id : {WORKSHOP, KITCHEN}) {
    Guild& guild = world.guilds.at(id);
    if (guild.members.empty()) guild.record.set("owner_id", person.id);
    add_member(world, guild, person.id);
  }
  return person;
}

void furnish(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  furnish_roles(world, kitchen);
  furnish_people(world, kitchen);
  furnish_channels(world);
  for (const Subject* subject : subjects())
    if (subject->furnish) subject->furnish(world);
}

}
