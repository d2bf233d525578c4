#include <set>

#include "discord/testing/audit.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::Value;

bool is_wanted(const Call& call, const Value& entry) {
  const auto fits = [&](std::string_view field) {
    const auto wanted = model::id_from(call.query(field));
    return !wanted || id_of(entry[field]) == wanted;
  };
  const auto before = model::id_from(call.query("before")), after = model::id_from(call.query("after"));
  const Snowflake id = id_of(entry["id"]);
  return fits("user_id") && fits("target_id") && fits("action_type") && (!before || id < before) && id > after;
}

// The newest first, with the users that they name.
Answer list(Call& call) {
  Guild& guild = call.guild(model::VIEW_AUDIT_LOG);
  const std::vector<Value>& log = guild.collections[AUDIT_LOG];
  const size_t limit = call.limit(50);
  Value entries = json::list(), users = json::list();
  std::set<Snowflake> named;
  for (auto entry = log.rbegin(); entry != log.rend() && entries.items().size() < limit; ++entry) {
    if (!is_wanted(call, *entry)) continue;
    entries.push(*entry);
    named.insert({id_of((*entry)["user_id"]), id_of((*entry)["target_id"])});
  }
  for (const Snowflake id : named)
    if (call.world.people.contains(id)) users.push(user_record(call.world.people.at(id)));
  Value page = json::object({{"audit_log_entries", std::move(entries)}, {"users", std::move(users)}});
  for (const char* name : {"webhooks", "integrations", "guild_scheduled_events", "auto_moderation_rules", "threads",
                           "application_commands"})
    page.set(name, guild.collections[name]);
  return ok(page);
}

void furnish_log(World& world) {
  using json::object;
  Guild& kitchen = world.guilds.at(KITCHEN);
  const Snowflake cleo = world.person_by_name("cleo")->id, dan = world.person_by_name("dan")->id;
  const AuditEntry entries[] = {
      {.action = 30, .target = GUESTS, .after = object({{"name", "Guests"}, {"hoist", false}})},
      {.action = 25,
       .target = dan,
       .after = object({{"$add", json::list({object({{"id", COOKS}, {"name", "Cooks"}})})}})},
      {.action = 11,
       .target = GENERAL,
       .before = object({{"topic", "Chat"}}),
       .after = object({{"topic", "Whatever is on the table"}})},
      {.action = 72, .target = dan, .options = object({{"count", "3"}, {"channel_id", RECIPES}})},
  };
  for (const AuditEntry& entry : entries) audit(kitchen, cleo, "", entry);
  audit(kitchen, dan, "",
        {.action = 143, .target = dan, .options = object({{"auto_moderation_rule_name", "Table manners"}})});
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/audit-logs", list},
};
// clang-format on

}

extern const Subject AUDIT_LOGS{.routes = ROUTES, .furnish = furnish_log};

}
