/*
 * Leads from a server's settings to its boosts page, with or without a dialog on top, or to the
 * same server in the browser. The boosts routes go through settings_frame::leave and close the
 * settings; the browser route does neither.
 */
#include "ui/server_settings/ways_out.h"

#include <fmt/format.h>

#include "app/toasts.h"
#include "discord/addresses.h"
#include "ui/boosts/actions.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/settings_frame/window.h"

namespace ui::server_settings {
namespace {

void leave_for_boosts_page(App& app, boosts::Dialog dialog) {
  // The guild is captured before leave() runs, because the callback closes the settings before it
  // needs the guild.
  settings_frame::leave(app, [guild = settings_frame::target(app), dialog](App& app) {
    settings_frame::close(app);
    guild_pages::open_guild_page(app, guild, guild_pages::GuildPageKind::Boosts);
    boosts::show_dialog(app, dialog);
  });
}

}

void leave_for_boosts(App& app) {
  leave_for_boosts_page(app, boosts::Dialog::None);
}

void leave_for_badge_packs(App& app) {
  leave_for_boosts_page(app, boosts::Dialog::BadgePacks);
}

void open_guild_on_web(App& app) {
  app.ctx().open_url(fmt::format("{}/channels/{}", discord::addresses::WEB, settings_frame::target(app).value));
  app::toast(app, i18n::translate_format("Opened the server on {host}. TalVerno doesn't have that screen yet.",
                                         {{"host", discord::addresses::WEB_HOST}}));
}

}
