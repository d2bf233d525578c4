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
using settings_proto::Fields, settings_proto::Move, settings_proto::Moved;

// Servers that aren't in the saved order are at the top of the rail. They are added to it before something is placed
// among them.
void add_unsaved(Fields& fields, std::vector<Snowflake> unsaved, Placement placement, uint64_t target) {
  for (const auto& folder : settings_proto::guild_folders(fields))
    for (const Snowflake guild : folder.guild_ids) std::erase(unsaved, guild);
  if (placement != Placement::Top && std::ranges::count(unsaved, Snowflake{target}) == 0) return;
  for (const Snowflake guild : unsaved | std::views::reverse)
    settings_proto::move_guild(fields, guild, int(Placement::Top), 0);
}

void move(App& app, Placement placement, uint64_t target, const std::function<Moved(Fields&)>& step,
          const char* unreadable) {
  const auto moved_in = [=, order = app.store()->guild_order](Fields fields) {
    add_unsaved(fields, order, placement, target);
    return step(fields);
  };
  const Move what = moved_in(app.state<app::AccountSettings>().fields).what;
  if (what == Move::Unreadable) app::toast_error(app, unreadable);
  if (what == Move::Done)
    app::change_user_settings(
        app, [=](const Fields& now) { return moved_in(now).changed; }, "Couldn't save your server list: {e}");
}

}

void move_server(App& app, Snowflake guild, Placement placement, uint64_t target) {
  const auto step = [=](Fields& fields) { return settings_proto::move_guild(fields, guild, int(placement), target); };
  move(app, placement, target, step, "Couldn't read your server list to move this server.");
}

void move_folder(App& app, int64_t folder, Placement placement, uint64_t target) {
  const auto step = [=](Fields& fields) { return settings_proto::move_folder(fields, folder, int(placement), target); };
  move(app, placement, target, step, "Couldn't read your server list to move this folder.");
}

}
