#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object;

constexpr int AUDIT_PRUNE = 21;
constexpr uint64_t DAYS_AWAY = 10;  // for everybody who is offline

Guild& pruned_guild(const Call& call) {
  call.guild(model::KICK_MEMBERS);
  return call.guild(model::MANAGE_GUILD);
}

std::vector<Snowflake> inactive_members(const Call& call, const Guild& guild, uint64_t days) {
  if (days < 1 || days > 30) refuse_field("days", "Must be between 1 and 30.");
  std::vector<Snowflake> inactive;
  for (const auto& [id, member] : guild.members) {
    const bool is_away = call.world.people.at(id).presence.is_null() && days <= DAYS_AWAY && id != call.me->id;
    if (is_away && member["roles"].items().empty() && id != id_of(guild.record["owner_id"])) inactive.push_back(id);
  }
  return inactive;
}

Answer count(Call& call) {
  const uint64_t days = call.query("days").empty() ? 7 : id_of(call.query("days")).value;
  return ok(object({{"pruned", inactive_members(call, pruned_guild(call), days).size()}}));
}

Answer prune(Call& call) {
  Guild& guild = pruned_guild(call);
  const uint64_t days = call.body["days"].integer().value_or(7);
  const auto inactive = inactive_members(call, guild, days);
  for (const Snowflake person : inactive) remove_member(call.world, guild, person);
  audit(call, guild,
        {.action = AUDIT_PRUNE,
         .options = object(
             {{"delete_member_days", std::to_string(days)}, {"members_removed", std::to_string(inactive.size())}})});
  return ok(object({{"pruned", inactive.size()}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/prune", count},
    {"POST", "/guilds/:/prune", prune},
};
// clang-format on

}

extern const Subject PRUNE{.routes = ROUTES};

}
