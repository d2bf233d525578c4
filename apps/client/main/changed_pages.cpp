#include "main/changed_pages.h"

#include <algorithm>

#include "base/json/reader.h"
#include "ui/guild_pages/members_state.h"
#include "ui/moderation/requests.h"
#include "ui/settings_frame/requests.h"

namespace client {
namespace {

using discord::routes::Snowflake;

constexpr std::string_view CHANGES_OF_SERVERS[] = {
    "AUTO_MODERATION_RULE_CREATE",
    "AUTO_MODERATION_RULE_DELETE",
    "AUTO_MODERATION_RULE_UPDATE",
    "CHANNEL_CREATE",
    "CHANNEL_DELETE",
    "CHANNEL_UPDATE",
    "GUILD_BAN_ADD",
    "GUILD_BAN_REMOVE",
    "GUILD_EMOJIS_UPDATE",
    "GUILD_INTEGRATIONS_UPDATE",
    "GUILD_MEMBER_ADD",
    "GUILD_MEMBER_REMOVE",
    "GUILD_MEMBER_UPDATE",
    "GUILD_ROLE_CREATE",
    "GUILD_ROLE_DELETE",
    "GUILD_ROLE_UPDATE",
    "GUILD_SOUNDBOARD_SOUND_CREATE",
    "GUILD_SOUNDBOARD_SOUND_DELETE",
    "GUILD_SOUNDBOARD_SOUND_UPDATE",
    "GUILD_STICKERS_UPDATE",
    "GUILD_UPDATE",
    "INTEGRATION_CREATE",
    "INTEGRATION_DELETE",
    "INTEGRATION_UPDATE",
    "INVITE_CREATE",
    "INVITE_DELETE",
    "WEBHOOKS_UPDATE",
};

}

std::span<const std::string_view> changes_of_servers() {
  return CHANGES_OF_SERVERS;
}

void reload_changed_pages(app::App& app, const discord::gateway::Dispatch& dispatch) {
  if (dispatch.name == "READY_SUPPLEMENTAL") {
    app.state<ui::moderation::Removed>() = {};  // some may have come back
    ui::settings_frame::session_began(app);
    return ui::guild_pages::members_changed(app, {});
  }
  if (!std::ranges::binary_search(CHANGES_OF_SERVERS, std::string_view(dispatch.name))) return;
  const char* const key = dispatch.name == "GUILD_UPDATE" ? "id" : "guild_id";
  const auto guild = json::lenient(dispatch.data).get<Snowflake>(key);
  if (!guild.value) return;  // a conversation
  ui::settings_frame::server_changed(app, guild);
  if (dispatch.name.starts_with("GUILD_MEMBER_")) ui::guild_pages::members_changed(app, guild);
}

}
