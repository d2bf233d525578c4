#include "ui/guild_menu/server_menu.h"

#include <algorithm>

#include "app/wishes/settings.h"
#include "store/guilds.h"
#include "ui/guild_menu/mark_read.h"
#include "ui/guild_menu/notification_items.h"
#include "ui/guild_menu/server_actions.h"
#include "ui/guild_menu/server_moves.h"
#include "ui/widgets/icons.h"

namespace ui::guild_menu {
namespace {

std::vector<MenuItem> folder_items(App& app, Snowflake guild) {
  std::vector<MenuItem> items;
  for (const store::GuildFolder& folder : app.store()->guild_folders) {
    if (!folder.id || std::ranges::find(folder.guild_ids, guild) != folder.guild_ids.end()) continue;
    items.push_back({.label = folder.name.value_or("").empty() ? Caption("Server Folder") : Caption(*folder.name),
                     .action = [guild, id = uint64_t(*folder.id)](App& app) {
                       move_server(app, guild, Placement::IntoFolder, id);
                     }});
  }
  return items;
}

MenuItem move_item(App& app, Snowflake guild) {
  std::vector<MenuItem> items;
  if (auto folders = folder_items(app, guild); !folders.empty()) {
    items.push_back({.label = "Folder", .children = std::move(folders)});
    items.emplace_back();
  }
  items.push_back({.label = "First in List", .action = [=](App& app) { move_server(app, guild, Placement::Top); }});
  items.push_back({.label = "Last in List", .action = [=](App& app) { move_server(app, guild, Placement::End); }});
  return {.label = "Move to...", .children = std::move(items)};
}

std::vector<MenuItem> settings_items(App& app, Snowflake guild) {
  std::vector<MenuItem> tabs;
  for (const auto& [key, title] : wishes::server_settings_tabs(app, guild))
    tabs.push_back({.label = title, .action = wishes::OpenServerSettings{guild, key}});
  if (tabs.empty()) return {};
  return {{.label = "Server Settings", .children = std::move(tabs)}};
}

MenuItems items(App& app, Snowflake guild) {
  if (!store::guild(app.store(), guild)) return {};
  std::vector<MenuItem> notifications{server_mute_item(app, guild), server_notifications_item(app, guild),
                                      hide_muted_item(app, guild)};
  add_show_all_item(app, notifications, guild);
  MenuItems settings = settings_items(app, guild);
  settings.insert(settings.end(), {privacy_item(guild), server_profile_item(guild)});
  MenuItems all = menu::grouped<app::Action>({
      {{.label = "Mark as Read",
        .action = [=](App& app) { mark_servers_read(app, std::span(&guild, 1)); },
        .enabled = !unread_channels(app.store(), std::span(&guild, 1)).empty()}},
      invite_items(app, guild),
      std::move(notifications),
      std::move(settings),
      create_items(app, guild),
      {move_item(app, guild)},
      leave_items(app, guild),
  });
  for (MenuItem& item : all) item.icon = "";  // only the menu in the header has them
  all.insert(all.end(), {MenuItem{}, context_menu::copy_item("Copy Server ID", to_string(guild), icons::COPY_ID,
                                                             "Server ID copied.")});
  return all;
}

}

void open(App& app, Snowflake guild, Vec2 at) {
  context_menu::open(app, {.id = "server_menu", .at = at}, [=](App& app) { return items(app, guild); });
}

}
