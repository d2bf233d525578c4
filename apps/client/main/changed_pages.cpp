#include "main/changed_pages.h"

#include "app/pages.h"
#include "backend/dispatches.h"
#include "base/json/reader.h"
#include "discord/routes/channels.h"
#include "discord/routes/guilds.h"
#include "discord/routes/members.h"
#include "store/channels.h"
#include "ui/settings_frame/requests.h"

namespace client {

void reload_changed_pages(app::App& app, const discord::gateway::Dispatch& dispatch) {
  if (dispatch.name == "READY_SUPPLEMENTAL") {
    app::reload(app, discord::routes::message_request_previews({}));
    return ui::settings_frame::session_began(app);
  }
  if (dispatch.name.starts_with("MESSAGE_")) {
    const auto id = json::lenient(dispatch.data).get<discord::routes::Snowflake>("channel_id");
    const store::Channel* channel = store::channel(app.store(), id);
    if (channel && channel->is_message_request) app::reload(app, discord::routes::message_request_previews({}));
  }
  if (!backend::changes_server(dispatch.name)) return;
  const char* const key = dispatch.name == "GUILD_UPDATE" ? "id" : "guild_id";
  const auto guild = json::lenient(dispatch.data).get<discord::routes::Snowflake>(key);
  if (!guild.value) return;  // a conversation
  ui::settings_frame::server_changed(app, guild);
  if (dispatch.name == "GUILD_UPDATE") app::reload(app, discord::routes::guild(guild));
  if (dispatch.name.starts_with("GUILD_MEMBER_")) app::reload(app, discord::routes::search_members(guild, {}));
}

}
