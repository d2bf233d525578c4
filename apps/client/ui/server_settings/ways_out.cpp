#include "ui/server_settings/ways_out.h"

#include <fmt/format.h>

#include "app/toasts.h"
#include "discord/addresses.h"
#include "ui/settings_frame/window.h"

namespace ui::server_settings {

void leave_for_boosts(App& app) {
  if (!settings_frame::may_leave(app)) return;
  open_guild_on_web(app);
  app.later(settings_frame::close);
}

void open_guild_on_web(App& app) {
  app.ctx().open_url(fmt::format("{}/channels/{}", discord::addresses::WEB, settings_frame::target(app).value));
  app::toast(app, i18n::translate_format("Opened the server on {host}. TalVerno doesn't have that screen yet.",
                                         {{"host", discord::addresses::WEB_HOST}}));
}

}
