#include "ui/guild_menu/server_moves.h"

#include <algorithm>
#include <ranges>

#include "app/account/session.h"
#include "app/settings/user_settings.h"
#include "app/toasts.h"
#include "discord/settings_proto/settings.h"
#include "store/store.h"

namespace ui::guild_menu {
namespace {

namespace settings_proto = discord::settings_proto;
using settings_proto::Move, settings_proto::Moved;

// Servers that the saved order doesn't know stand on top of the rail. A place among them exists only once they are
// saved.
settings_proto::Fields fields_for(App& app, Placement placement, uint64_t target) {
  settings_proto::Fields fields = app.state<app::AccountSettings>().fields;
  std::vector<Snowflake> unsaved = app.store()->guild_order;
  for (const auto& folder : settings_proto::guild_folders(fields))
    for (const Snowflake guild : folder.guild_ids) std::erase(unsaved, guild);
  if (placement != Placement::Top && std::ranges::count(unsaved, Snowflake{target}) == 0) return fields;
  for (const Snowflake guild : unsaved | std::views::reverse)
    settings_proto::move_guild(fields, guild, int(Placement::Top), 0);
  return fields;
}

void finish(App& app, const Moved& moved, const char* unreadable) {
  if (moved.what == Move::Unreadable) app::toast_error(app, unreadable);
  if (moved.what == Move::Done) app::save_user_settings(app, moved.changed, "Couldn't save your server list: {e}");
}

}

void move_server(App& app, Snowflake guild, Placement placement, uint64_t target) {
  auto fields = fields_for(app, placement, target);
  finish(app, settings_proto::move_guild(fields, guild, int(placement), target),
         "Couldn't read your server list to move this server.");
}

void move_folder(App& app, int64_t folder, Placement placement, uint64_t target) {
  auto fields = fields_for(app, placement, target);
  finish(app, settings_proto::move_folder(fields, folder, int(placement), target),
         "Couldn't read your server list to move this folder.");
}

}
