#include "main/changed_pages.h"

#include "app/pages.h"
#include "backend/dispatches.h"
#include "base/json/reader.h"
#include "discord/routes/guilds.h"
#include "ui/guild_pages/members_state.h"
#include "ui/moderation/requests.h"
#include "ui/settings_frame/requests.h"

namespace client {

void reload_changed_pages(app::App& app, const discord::gateway::Dispatch& dispatch) {
  if (dispatch.name == "READY_SUPPLEMENTAL") {
    app.state<ui::moderation::Removed>() = {};  // some may have come back
    ui::settings_frame::session_began(app);
    return ui::guild_pages::members_changed(app, {});
  }
  if (!backend::changes_server(dispatch.name)) return;
  const char* const key = dispatch.name == "GUILD_UPDATE" ? "id" : "guild_id";
  const auto guild = json::lenient(dispatch.data).get<discord::routes::Snowflake>(key);
  if (!guild.value) return;  // a conversation
  ui::settings_frame::server_changed(app, guild);
  if (dispatch.name == "GUILD_UPDATE") app::reload(app, discord::routes::guild(guild));
  if (dispatch.name.starts_with("GUILD_MEMBER_")) ui::guild_pages::members_changed(app, guild);
}

}
