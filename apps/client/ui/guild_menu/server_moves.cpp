#include "ui/guild_menu/server_moves.h"

#include "app/account/session.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/settings.h"
#include "store/guild_order.h"

namespace ui::guild_menu {
namespace {

namespace settings_proto = discord::settings_proto;
using settings_proto::Move, settings_proto::Moved;

void finish(App& app, const Moved& moved, const char* unreadable) {
  if (moved.what == Move::Unreadable) app::toast_error(app, unreadable);
  if (moved.what != Move::Done) return;
  store::set_guild_folders(app.store(), settings_proto::guild_folders(app.state<app::AccountSettings>().fields));
  app::request(app, routes::change_settings_record(routes::SettingsRecord::Account, moved.base64),
               "Couldn't save your server list: {e}");
}

}

void move_server(App& app, Snowflake guild, Placement placement, uint64_t target) {
  auto& fields = app.state<app::AccountSettings>().fields;
  finish(app, settings_proto::move_guild(fields, guild, int(placement), target),
         "Couldn't read your server list to move this server.");
}

void move_folder(App& app, int64_t folder, Placement placement, uint64_t target) {
  auto& fields = app.state<app::AccountSettings>().fields;
  finish(app, settings_proto::move_folder(fields, folder, int(placement), target),
         "Couldn't read your server list to move this folder.");
}

}
