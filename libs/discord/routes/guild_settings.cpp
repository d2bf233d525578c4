#include "discord/routes/guild_settings.h"

#include "base/text/characters.h"
#include "discord/api/server.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value fields_of(const GuildSettings& settings) {
  return object({{"name", settings.name},
                 {"description", settings.description},
                 {"icon", null_if_empty(settings.icon)},
                 {"banner", null_if_empty(settings.banner)},
                 {"splash", null_if_empty(settings.splash)},
                 {"features", settings.features},
                 {"preferred_locale", settings.preferred_locale},
                 {"system_channel_id", settings.system_channel_id},
                 {"afk_channel_id", settings.afk_channel_id},
                 {"rules_channel_id", settings.rules_channel_id},
                 {"public_updates_channel_id", settings.public_updates_channel_id},
                 {"safety_alerts_channel_id", settings.safety_alerts_channel_id},
                 {"system_channel_flags", settings.system_channel_flags},
                 {"afk_timeout", settings.afk_timeout},
                 {"default_message_notifications", settings.default_message_notifications},
                 {"verification_level", settings.verification_level},
                 {"explicit_content_filter", settings.explicit_content_filter},
                 {"premium_progress_bar_enabled", settings.premium_progress_bar_enabled}});
}

Value fields_of(const WidgetSettings& widget) {
  return object({{"enabled", widget.enabled}, {"channel_id", widget.channel_id}});
}

}

Route<GuildSettings> guild_settings(Snowflake guild) {
  return {Get, path("/guilds/{}", guild)};
}

// Texts are compared as typed and sent trimmed.
Route<Value> change_guild(Snowflake guild, const GuildSettings& before, const GuildSettings& after) {
  Changes changes = changed_fields(fields_of(before), fields_of(after));
  changes.replace("name", text::trim(after.name));
  changes.replace("description", null_if_empty(text::trim(after.description)));
  return {Patch, path("/guilds/{}", guild), std::move(changes)};
}

Route<> delete_guild(Snowflake guild) {
  return {Delete, path("/guilds/{}", guild)};
}

Route<> delete_guild_by_post(Snowflake guild) {
  return {Post, path("/guilds/{}/delete", guild)};
}

Route<GuildCounts> guild_counts(Snowflake guild) {
  return {Get, path("/guilds/{}?with_counts=true", guild)};
}

Route<WidgetSettings> widget_settings(Snowflake guild) {
  return {Get, path("/guilds/{}/widget", guild)};
}

Route<WidgetSettings> change_widget(Snowflake guild, const WidgetSettings& before, const WidgetSettings& after) {
  return {Patch, path("/guilds/{}/widget", guild), changed_fields(fields_of(before), fields_of(after))};
}

std::string widget_json_address(Snowflake guild) {
  return server::base_url() + "/api" + path("/guilds/{}/widget.json", guild).text;
}

Route<VanityUrl> vanity_url(Snowflake guild) {
  return {Get, path("/guilds/{}/vanity-url", guild)};
}

Route<VanityUrl> set_vanity_url(Snowflake guild, std::string_view code) {
  return {Patch, path("/guilds/{}/vanity-url", guild), one_field("code", code)};
}

}
