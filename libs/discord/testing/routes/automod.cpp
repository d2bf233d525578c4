#include <algorithm>

#include "base/json/parse.h"
#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr std::string_view NEW_RULE = R"({"name": "", "event_type": 1, "trigger_type": 0, "trigger_metadata": {},
  "actions": [], "enabled": false, "exempt_roles": [], "exempt_channels": []})";

constexpr std::string_view RULES = "auto_moderation_rules";
constexpr uint64_t CUSTOM_WORDS = 1;

void complete(Call& call, Guild& guild, Value& rule, bool is_new) {
  require_text(rule, "name", 1, 100);
  if (rule["actions"].items().empty()) refuse_field("actions", "Must be between 1 and 5 in length.");
  if (rule["trigger_metadata"]["regex_patterns"].items().size() > 10)
    refuse_field("trigger_metadata", "Must be 10 or fewer in length.");
  if (!is_new) return;
  const auto is_alike = [&](const Value& other) { return other["trigger_type"] == rule["trigger_type"]; };
  if (std::ranges::count_if(guild.collections[RULES], is_alike) >=
      (rule["trigger_type"].whole() == CUSTOM_WORDS ? 6 : 1))
    refuse_field("trigger_type", "The maximum number of rules of this type has been reached.");
  rule.set("guild_id", guild.id);
  rule.set("creator_id", call.me->id);
}

constexpr Collection RULE_LIST{
    .name = RULES,
    .path = "/guilds/:/auto-moderation/rules",
    .record_path = "/guilds/:/auto-moderation/rules/:",
    .needs = model::MANAGE_GUILD,
    .defaults = NEW_RULE,
    .complete = complete,
    .dispatch = {"AUTO_MODERATION_RULE_CREATE", "AUTO_MODERATION_RULE_UPDATE", "AUTO_MODERATION_RULE_DELETE"},
    .audit = {140, 141, 142},
};

Answer acknowledge(Call& call) {
  call.guild(model::MANAGE_GUILD);
  return done();
}

void furnish_rules(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  const Snowflake ana = world.person_by_name("ana")->id;
  const Value actions =
      json::list({object({{"type", 1}, {"metadata", object({{"custom_message", "Not at the table"}})}}),
                  object({{"type", 2}, {"metadata", object({{"channel_id", PANTRY}})}})});
  const Value rule =
      merged(*json::parse(NEW_RULE),
             object({{"id", new_id()},
                     {"guild_id", KITCHEN},
                     {"creator_id", ana},
                     {"name", "Table manners"},
                     {"trigger_type", CUSTOM_WORDS},
                     {"trigger_metadata", object({{"keyword_filter", json::list({"margarine", "*microwave*"})}})},
                     {"actions", actions},
                     {"enabled", true},
                     {"exempt_roles", json::list({MODERATORS})}}));
  kitchen.collections[RULES].push_back(rule);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/guilds/:/auto-moderation/clear-mention-raid", acknowledge},
    {"POST", "/guilds/:/auto-moderation/report-raid", acknowledge},
};
// clang-format on

}

extern const Subject AUTOMOD{.routes = ROUTES, .collections = {&RULE_LIST}, .furnish = furnish_rules};

}
