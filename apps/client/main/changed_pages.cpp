#include "main/changed_pages.h"

#include "app/pages.h"
#include "base/json/reader.h"
#include "discord/routes/automod.h"
#include "discord/routes/bans.h"
#include "discord/routes/guild_expressions.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/integrations.h"
#include "discord/routes/invites.h"
#include "discord/routes/members.h"
#include "discord/routes/roles.h"
#include "ui/guild_pages/members_state.h"
#include "ui/settings_frame/requests.h"

namespace client {
namespace {

using discord::routes::Call, discord::routes::Snowflake, json::Value;
namespace routes = discord::routes;

template <auto route> Call of_guild(const Value& data) {
  return route(discord::model::id_from(data["guild_id"]).value_or(Snowflake{}));
}

Call bans(const Value& data) {
  return of_guild<[](Snowflake guild) { return routes::bans(guild); }>(data);
}

Call channel_invites(const Value& data) {
  return routes::channel_invites(discord::model::id_from(data["channel_id"]).value_or(Snowflake{}));
}

Call guild_settings(const Value& guild) {
  return routes::guild_settings(discord::model::id_from(guild["id"]).value_or(Snowflake{}));
}

constexpr ChangedPage CHANGED_PAGES[] = {
    {"AUTO_MODERATION_RULE_CREATE", of_guild<routes::automod_rules>},
    {"AUTO_MODERATION_RULE_DELETE", of_guild<routes::automod_rules>},
    {"AUTO_MODERATION_RULE_UPDATE", of_guild<routes::automod_rules>},
    {"CHANNEL_DELETE", of_guild<routes::guild_invites>},
    {"CHANNEL_DELETE", of_guild<routes::webhooks>},
    {"GUILD_BAN_ADD", bans},
    {"GUILD_BAN_REMOVE", bans},
    {"GUILD_EMOJIS_UPDATE", of_guild<routes::guild_emojis>},
    {"GUILD_INTEGRATIONS_UPDATE", of_guild<routes::integrations>},
    {"GUILD_MEMBER_ADD", of_guild<[](Snowflake guild) { return routes::search_members(guild, {}); }>},
    {"GUILD_MEMBER_REMOVE", of_guild<routes::role_member_counts>},
    {"GUILD_MEMBER_UPDATE", of_guild<routes::role_member_counts>},
    {"GUILD_SOUNDBOARD_SOUND_CREATE", of_guild<routes::guild_sounds>},
    {"GUILD_SOUNDBOARD_SOUND_DELETE", of_guild<routes::guild_sounds>},
    {"GUILD_SOUNDBOARD_SOUND_UPDATE", of_guild<routes::guild_sounds>},
    {"GUILD_STICKERS_UPDATE", of_guild<routes::guild_stickers>},
    {"GUILD_UPDATE", guild_settings},
    {"INTEGRATION_CREATE", of_guild<routes::integrations>},
    {"INTEGRATION_DELETE", of_guild<routes::integrations>},
    {"INTEGRATION_UPDATE", of_guild<routes::integrations>},
    {"INVITE_CREATE", of_guild<routes::guild_invites>},
    {"INVITE_CREATE", channel_invites},
    {"INVITE_DELETE", of_guild<routes::guild_invites>},
    {"INVITE_DELETE", channel_invites},
    {"WEBHOOKS_UPDATE", of_guild<routes::webhooks>},
};

}

std::span<const ChangedPage> changed_pages() {
  return CHANGED_PAGES;
}

void reload_changed_pages(app::App& app, const discord::gateway::Dispatch& dispatch) {
  for (const ChangedPage& page : CHANGED_PAGES)
    if (page.dispatch == dispatch.name) app::reload(app, page.route(json::lenient(dispatch.data).value()));
  // Whatever is set for a server is told so: its tag, its widget, how people join.
  if (dispatch.name == "GUILD_UPDATE")
    ui::settings_frame::ask_anew(app, json::lenient(dispatch.data).get<Snowflake>("id"));
  for (const char* name : {"GUILD_MEMBER_ADD", "GUILD_MEMBER_REMOVE", "GUILD_MEMBER_UPDATE"})
    if (dispatch.name == name)
      ui::guild_pages::members_changed(app, json::lenient(dispatch.data).get<Snowflake>("guild_id"));
}

}
