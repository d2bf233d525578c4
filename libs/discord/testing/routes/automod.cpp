#include "discord/testing/automod.h"

#include <algorithm>

#include "base/json/parse.h"
#include "base/text/characters.h"
#include "discord/model/automod_rule.h"
#include "discord/testing/collection.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using namespace model::automod_trigger;

constexpr std::string_view NEW_RULE = R"({"name": "", "event_type": 1, "trigger_type": 0, "trigger_metadata": {},
  "actions": [], "enabled": false, "exempt_roles": [], "exempt_channels": []})";

constexpr std::string_view RULES = "auto_moderation_rules";

void complete(Call& call, Guild& guild, Value& rule, bool is_new) {
  require_text(rule, "name", 1, 100);
  if (rule["actions"].items().empty()) refuse_field("actions", "Must be between 1 and 5 in length.");
  if (rule["trigger_metadata"]["regex_patterns"].items().size() > 10)
    refuse_field("trigger_metadata", "Must be 10 or fewer in length.");
  if (!is_new) return;
  const auto is_alike = [&](const Value& other) { return other["trigger_type"] == rule["trigger_type"]; };
  if (std::ranges::count_if(guild.collections[RULES], is_alike) >=
      (rule["trigger_type"].integer() == CUSTOM_WORDS ? 6 : 1))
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

// "word" stands alone, "word*" also begins a longer one.
bool holds_word(std::string_view text, std::string_view keyword) {
  const auto is_part_of_word = [&](size_t at) {
    return at < text.size() && text::is_letter_or_digit(uint8_t(text[at]));
  };
  const bool begins_anywhere = keyword.starts_with('*'), ends_anywhere = keyword.ends_with('*');
  std::string word = text::lower(keyword);
  std::erase(word, '*');
  if (word.empty()) return false;
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    if ((begins_anywhere || !is_part_of_word(at - 1)) && (ends_anywhere || !is_part_of_word(at + word.size())))
      return true;
  return false;
}

// The keyword that the rule has found, or "@" for too many mentions. Empty: nothing.
std::string found_by(const Value& rule, std::string_view text) {
  const Value& trigger = rule["trigger_metadata"];
  const auto holds = [&](const Value& word) { return holds_word(text, word.text()); };
  if (rule["trigger_type"].integer() == MENTION_SPAM) {
    uint64_t mentions = 0;
    for (size_t at = text.find("<@"); at != text.npos; at = text.find("<@", at + 1)) ++mentions;
    return mentions > trigger["mention_total_limit"].integer().value_or(20) ? "@" : "";
  }
  if (std::ranges::any_of(trigger["allow_list"].items(), holds)) return "";
  const auto& words = trigger["keyword_filter"].items();
  const auto word = std::ranges::find_if(words, holds);
  return word == words.end() ? "" : std::string(word->text());
}

bool is_exempt(const Guild& guild, const Value& rule, const Channel& channel, Snowflake person) {
  return permissions_in(guild, person).has(model::MANAGE_GUILD) ||
         std::ranges::count(rule["exempt_channels"].items(), Value(channel.id)) > 0 ||
         std::ranges::any_of(rule["exempt_roles"].items(),
                             [&](const Value& role) { return has_role(guild, person, id_of(role)); });
}

Value alert(const Call& call, const Value& rule, std::string_view found) {
  constexpr int AUTOMOD_ACTION = 24;
  const auto field = [](std::string_view name, const Value& value) {
    return object({{"name", name}, {"value", value}});
  };
  const Value fields =
      json::list({field("rule_name", rule["name"]), field("channel_id", call.id(0)), field("keyword", found)});
  const Value embed =
      object({{"type", "auto_moderation_message"}, {"description", call.body["content"]}, {"fields", fields}});
  return object({{"type", AUTOMOD_ACTION}, {"embeds", json::list({embed})}});
}

// True: the message is to be blocked.
bool act(Call& call, Guild& guild, const Value& rule, std::string_view found) {
  using namespace model::automod_action;
  bool blocks = false;
  for (const Value& action : rule["actions"].items()) {
    const Value& how = action["metadata"];
    const auto type = action["type"].integer();
    blocks |= type == BLOCK_MESSAGE;
    if (const auto to = call.world.channels.find(id_of(how["channel_id"]));
        type == SEND_ALERT && to != call.world.channels.end())
      post_message(call.world, to->second, *call.me, alert(call, rule, found));
    if (type == TIME_OUT)
      change_member(call.world, guild, call.me->id,
                    object({{"communication_disabled_until",
                             timestamp(int64_t(how["duration_seconds"].integer().value_or(0)))}}));
  }
  return blocks;
}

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

void apply_automod(Call& call, const Channel& channel) {
  if (!channel.guild) return;
  Guild& guild = call.world.guilds.at(*channel.guild);
  const std::string text = text::lower(call.body["content"].text());
  bool is_blocked = false;
  for (const Value& rule : guild.collections[RULES])
    if (rule["enabled"].boolean() && !is_exempt(guild, rule, channel, call.me->id))
      if (const std::string found = found_by(rule, text); !found.empty()) is_blocked |= act(call, guild, rule, found);
  if (is_blocked) refuse(400, "Message was blocked by automatic moderation", 200000);
}

extern const Subject AUTOMOD{.routes = ROUTES, .collections = {&RULE_LIST}, .furnish = furnish_rules};

}
