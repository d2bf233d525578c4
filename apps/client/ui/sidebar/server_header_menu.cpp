#include "ui/sidebar/server_header_menu.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/app_directory/app_directory.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/guild_menu/notification_items.h"
#include "ui/guild_menu/server_actions.h"
#include "ui/server_tag/adopt_dialog.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/name_tags.h"

namespace ui::sidebar::server_header_menu {
namespace {

using guild_menu::MenuItem, guild_menu::MenuItems;

struct OpenMenu {
  std::optional<Snowflake> guild;
  Rect header;
  float width = 0;
};

MenuItem opening(const char* label, const char* icon, void (*open)(App&, Snowflake), Snowflake guild,
                 bool danger = false) {
  return {.label = label, .action = [=](App& app) { open(app, guild); }, .icon = icon, .danger = danger};
}

void append(MenuItems& items, const MenuItems& more) {
  items.insert(items.end(), more.begin(), more.end());
}

void draw_tag_row(App& app, Ui& ui, Snowflake guild, const WornTag& tag) {
  const std::string_view title = i18n::translate("Server Tag");
  const Response row = list_row(ui, {.name = title});
  const float middle = row.rect.center().y;
  const float chip_end = paint_server_tag(ui, {row.rect.min.x + 8, middle}, tag);
  ui.painter_at(row.rect).text({chip_end + 8, middle}, LEFT_CENTER, title, fonts::medium(14),
                               palette::current().header_primary);
  if (!row.clicked()) return;
  app.later([guild](App& app) {
    app.state<OpenMenu>().guild.reset();
    server_tag::open_adopt_dialog(app, guild);
  });
}

MenuItems perk_items(App& app, Snowflake guild) {
  MenuItems items;
  if (const auto tag = server_tag::offered_tag(*store::guild(app.store(), guild)))
    items.push_back({.draw = [&app, guild, tag](Ui& ui) { draw_tag_row(app, ui, guild, *tag); }});
  return items;
}

MenuItems running_items(App& app, Snowflake guild) {
  MenuItems items = guild_menu::invite_items(app, guild);
  const auto tabs = wishes::server_settings_tabs(app, guild);
  if (!tabs.empty())
    items.push_back({.label = "Server Settings", .action = wishes::OpenServerSettings{guild}, .icon = icons::SETTINGS});
  if (std::ranges::count(tabs, std::string_view("ANALYTICS"), &wishes::SettingsTab::key) > 0)
    items.push_back(
        {.label = "Server Insights", .action = wishes::OpenServerSettings{guild, "ANALYTICS"}, .icon = icons::BADGES});
  append(items, guild_menu::create_items(app, guild));
  if (guild_menu::has_active_threads(app, guild))
    items.push_back(opening("Active Threads", icons::THREADS, guild_menu::open_active_threads, guild));
  items.push_back(opening("App Directory", icons::APPS, app_directory::open, guild));
  return items;
}

MenuItems preference_items(App& app, Snowflake guild) {
  MenuItems items;
  guild_menu::add_show_all_item(app, items, guild);
  if (!items.empty()) items.back().icon = icons::PEOPLE;
  items.push_back(
      opening("Notification Settings", icons::NOTIFICATIONS, guild_menu::open_notification_settings, guild));
  items.push_back(guild_menu::privacy_item(guild));
  return items;
}

MenuItems grave_items(App& app, Snowflake guild) {
  const Permissions mine = store::guild_permissions(app.store(), guild);
  MenuItems items;
  if (has_feature(*store::guild(app.store(), guild), "COMMUNITY") &&
      mine.has_any({KICK_MEMBERS, BAN_MEMBERS, MANAGE_GUILD, MODERATE_MEMBERS}))
    items = {opening("Security Actions", icons::SHIELD, guild_menu::open_security_actions, guild, true),
             opening("Report Raid", icons::SHIELD, guild_menu::open_raid_report, guild, true)};
  append(items, guild_menu::leave_items(app, guild));
  return items;
}

MenuItems items(App& app, Snowflake guild) {
  MenuItem hide_muted = guild_menu::hide_muted_item(app, guild);
  hide_muted.icon = icons::SPOILER;
  return menu::grouped<app::Action>({perk_items(app, guild),
                                     running_items(app, guild),
                                     preference_items(app, guild),
                                     {guild_menu::server_profile_item(guild), std::move(hide_muted)},
                                     grave_items(app, guild),
                                     {guild_menu::copy_id_item("Copy Server ID", "Server ID copied.", guild)}});
}

}

bool is_open(App& app) {
  return app.state<OpenMenu>().guild.has_value();
}

void toggle(App& app, Snowflake guild, const Rect& header, float width) {
  auto& menu = app.state<OpenMenu>();
  if (menu.guild)
    menu.guild.reset();
  else
    menu = {guild, header, width};
}

void draw(App& app, Context& ctx) {
  auto& menu = app.state<OpenMenu>();
  if (!menu.guild) return;
  if (app::place(app).guild != menu.guild || !store::guild(app.store(), *menu.guild)) return menu.guild.reset();
  const popout::Popout place{
      .id = "server_header_menu", .side = popout::Side::Below, .opener = menu.header, .width = menu.width, .gap = 4};
  const auto outcome = menu::show(ctx, place, items(app, *menu.guild));
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu.guild.reset();
}

}
