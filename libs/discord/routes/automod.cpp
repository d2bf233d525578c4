#include "discord/routes/automod.h"

#include "discord/routes/building.h"

namespace discord::routes {
namespace {

constexpr int MESSAGE_SENT = 1;  // the event that all our triggers watch

Value metadata_of(const AutoModRule& rule) {
  switch (rule.trigger) {
  case automod_trigger::CUSTOM_WORDS:
    return object(
        {{"keyword_filter", rule.keywords}, {"regex_patterns", rule.patterns}, {"allow_list", rule.allow_list}});
  case automod_trigger::FLAGGED_WORDS:
    return object({{"presets", rule.presets}, {"allow_list", rule.allow_list}});
  case automod_trigger::MENTION_SPAM:
    return object({{"mention_total_limit", rule.mention_limit},
                   {"mention_raid_protection_enabled", rule.protects_from_mention_raids}});
  default:
    return object({});
  }
}

Value metadata_of(const AutoModAction& action) {
  switch (action.type) {
  case automod_action::BLOCK_MESSAGE:
    return without_nulls(object({{"custom_message", null_if_empty(action.custom_message)}}));
  case automod_action::SEND_ALERT:
    return object({{"channel_id", action.alert_channel}});
  case automod_action::TIME_OUT:
    return object({{"duration_seconds", action.timeout_seconds}});
  default:
    return action.other_metadata;
  }
}

Value fields_of(const AutoModRule& rule) {
  Value actions = list();
  for (const AutoModAction& action : rule.actions)
    actions.push(object({{"type", action.type}, {"metadata", metadata_of(action)}}));
  return object({{"name", rule.name},
                 {"trigger_metadata", metadata_of(rule)},
                 {"actions", std::move(actions)},
                 {"enabled", rule.enabled},
                 {"exempt_roles", rule.exempt_roles},
                 {"exempt_channels", rule.exempt_channels}});
}

}

Route<std::vector<AutoModRule>> automod_rules(Snowflake guild) {
  return {Get, path("/guilds/{}/auto-moderation/rules", guild)};
}

Route<AutoModRule> create_automod_rule(Snowflake guild, const AutoModRule& rule) {
  Value body = fields_of(rule);
  body.set("event_type", MESSAGE_SENT);
  body.set("trigger_type", rule.trigger);
  return {Post, path("/guilds/{}/auto-moderation/rules", guild), std::move(body)};
}

Route<AutoModRule> change_automod_rule(Snowflake guild, const AutoModRule& before, const AutoModRule& after) {
  return {Patch, path("/guilds/{}/auto-moderation/rules/{}", guild, *after.id),
          changed_fields(fields_of(before), fields_of(after))};
}

Route<> delete_automod_rule(Snowflake guild, Snowflake rule) {
  return {Delete, path("/guilds/{}/auto-moderation/rules/{}", guild, rule)};
}

Route<> clear_mention_raid(Snowflake guild) {
  return {Post, path("/guilds/{}/auto-moderation/clear-mention-raid", guild)};
}

}
