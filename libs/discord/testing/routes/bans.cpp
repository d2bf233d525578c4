#include "discord/testing/audit.h"
#include "discord/testing/collection.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::Value;

constexpr Collection BAN_LIST{
    .name = "bans",
    .path = "/guilds/:/bans",
    .record_path = "/guilds/:/bans/:",
    .key = "user",
    .needs = model::BAN_MEMBERS,
    .dispatch = {.removed = "GUILD_BAN_REMOVE"},
    .audit = {.created = 22, .removed = 23},
    .unknown = "Unknown Ban",
    .unknown_code = 10026,
};

Value ban_record(const Person& person, std::string_view reason) {
  return json::object({{"user", user_record(person)}, {"reason", reason.empty() ? Value() : Value(reason)}});
}

// Clients don't hear of each deleted message.
void remove_messages_of(World& world, const Guild& guild, Snowflake person, int64_t seconds) {
  const std::string since = timestamp(-seconds);
  for (auto& [id, channel] : world.channels)
    if (channel.guild == guild.id)
      remove_messages(world, channel, [&](const Value& message) {
        return id_of(message["author"]["id"]) == person && message["timestamp"].text() >= since;
      });
}

void tell_ban(const World& world, const Guild& guild, const Person& banned, uint64_t seconds) {
  const Value ban =
      json::object({{"guild_id", guild.id}, {"user", user_record(banned)}, {"delete_message_secs", seconds}});
  for (const auto& [person, member] : guild.members)
    if (permissions_in(guild, person).has_any({model::BAN_MEMBERS, model::VIEW_AUDIT_LOG}))
      world.tell(person, "GUILD_BAN_ADD", ban);
}

Answer ban(Call& call) {
  Guild& guild = call.guild(BAN_LIST.needs);
  const Person& person = call.person(1);
  require(!guild.members.contains(person.id) || rank(guild, call.me->id) > rank(guild, person.id));
  if (find_record(guild, BAN_LIST, to_string(person.id))) return done();
  add_record(call, guild, BAN_LIST, ban_record(person, call.reason()));
  const uint64_t seconds = call.body["delete_message_seconds"].integer().value_or(0);
  if (seconds) remove_messages_of(call.world, guild, person.id, int64_t(seconds));
  tell_ban(call.world, guild, person, seconds);
  remove_member(call.world, guild, person.id);
  return done();
}

Answer search(Call& call) {
  std::vector<Value> bans = call.guild(BAN_LIST.needs).collections[BAN_LIST.name];
  std::erase_if(bans, [query = call.query("query")](const Value& ban) { return !is_called(ban, query); });
  return ok(call.page(std::move(bans), BAN_LIST.key, 10));
}

void furnish_bans(World& world) {
  struct Row {
    const char *name, *display_name, *reason;
  };
  constexpr Row BANNED[] = {
      {"mallory", "Mallory", "Sold knives in every channel"},
      {"trudy", "Trudy Salt", "Salted the sugar"},
      {"oscar", nullptr, ""},
  };
  Guild& kitchen = world.guilds.at(KITCHEN);
  for (const auto& [name, display_name, reason] : BANNED) {
    Person& person = world.add_person(name, name);
    if (display_name) person.user.set("global_name", display_name);
    kitchen.collections[BAN_LIST.name].push_back(ban_record(person, reason));
    audit(kitchen, world.person_by_name("cleo")->id, reason, {.action = BAN_LIST.audit.created, .target = person.id});
  }
}

// clang-format off
constexpr Route ROUTES[] = {
    {"PUT", "/guilds/:/bans/:", ban},
    {"GET", "/guilds/:/bans/search", search},
};
// clang-format on

}

extern const Subject BANS{.routes = ROUTES, .collections = {&BAN_LIST}, .furnish = furnish_bans};

}
