#include "ui/sidebar/server_header_menu.h"

#include <optional>
#include <vector>

#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "store/guilds.h"
#include "ui/guild_menu/notification_items.h"
#include "ui/widgets/icons.h"

namespace ui::server_header_menu {
namespace {

using guild_menu::MenuItem;

struct OpenMenu {
  std::optional<Snowflake> guild;
  Rect header;
};

std::vector<MenuItem> items(App& app, Snowflake guild) {
  std::vector<MenuItem> server, channels;
  if (!wishes::server_settings_tabs(app, guild).empty())
    server.push_back(
        {.label = "Server Settings", .action = wishes::OpenServerSettings{guild}, .icon = icons::SETTINGS});
  guild_menu::add_show_all_item(app, channels, guild);
  channels.push_back(guild_menu::server_notifications_item(app, guild));
  channels.push_back(guild_menu::hide_muted_item(app, guild));
  return menu::grouped<app::Action>({std::move(server),
                                     std::move(channels),
                                     {guild_menu::copy_id_item("Copy Server ID", "Server ID copied.", guild)}});
}

}

bool is_open(App& app) {
  return app.state<OpenMenu>().guild.has_value();
}

void toggle(App& app, Snowflake guild, const Rect& header) {
  auto& menu = app.state<OpenMenu>();
  if (menu.guild)
    menu.guild.reset();
  else
    menu = {guild, header};
}

void draw(App& app, Context& ctx) {
  auto& menu = app.state<OpenMenu>();
  if (!menu.guild) return;
  if (app::place(app).guild != menu.guild || !store::guild(app.store(), *menu.guild)) return menu.guild.reset();
  const popout::Popout place{
      .id = "server_header_menu", .side = popout::Side::Below, .opener = menu.header, .width = 220, .gap = 4};
  const auto outcome = menu::show(ctx, place, items(app, *menu.guild));
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu.guild.reset();
}

}
