/*
 * Declares the requests for a server's settings, counts, widget and vanity address, each finding
 * the server by its id. Both changes take the settings before and after, so a caller has to keep
 * the earlier ones until it saves.
 */
#pragma once

#include "discord/model/guild_settings.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<GuildSettings> guild_settings(Snowflake guild);
Route<json::Value> change_guild(Snowflake guild, const GuildSettings& before, const GuildSettings& after);
Route<> delete_guild(Snowflake guild);
Route<> delete_guild_by_post(Snowflake guild);  // the older way

Route<GuildCounts> guild_counts(Snowflake guild);

Route<WidgetSettings> widget_settings(Snowflake guild);
Route<WidgetSettings> change_widget(Snowflake guild, const WidgetSettings& before, const WidgetSettings& after);
std::string widget_json_address(Snowflake guild);  // public, for other people's web pages

Route<VanityUrl> vanity_url(Snowflake guild);
Route<VanityUrl> set_vanity_url(Snowflake guild, std::string_view code);

}
