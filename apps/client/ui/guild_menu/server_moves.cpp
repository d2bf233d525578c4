#include "ui/guild_menu/server_moves.h"

#include "store/guild_order.h"

namespace ui::guild_menu {

void move_server(App& app, Snowflake guild, Placement placement, uint64_t target) {
  auto folders = app.store()->guild_folders;
  if (place_guild(folders, guild, placement, target)) store::set_guild_folders(app.store(), std::move(folders));
}

void move_folder(App& app, int64_t folder, Placement placement, uint64_t target) {
  auto folders = app.store()->guild_folders;
  if (place_folder(folders, folder, placement, target)) store::set_guild_folders(app.store(), std::move(folders));
}

}
