#include "ui/sidebar/server_header_menu.h"

#include <algorithm>
#include <optional>

#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "ui/app_directory/app_directory.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/guild_menu/notification_items.h"
#include "ui/guild_menu/server_actions.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/server_tag/adopt_dialog.h"
#include "ui/sidebar/server_menu_rows.h"
#include "ui/widgets/icons.h"

namespace ui::sidebar::server_header_menu {
namespace {

using context_menu::copy_item, context_menu::MenuItem, context_menu::MenuItems;

constexpr std::string_view ID = "server_header_menu";

MenuItem opening(const char* label, const char* icon, void (*open)(App&, Snowflake), Snowflake guild,
                 bool danger = false) {
  return {.label = label, .action = [=](App& app) { open(app, guild); }, .icon = icon, .danger = danger};
}

void append(MenuItems& items, const MenuItems& more) {
  items.insert(items.end(), more.begin(), more.end());
}

void choose(App& app, Ui& ui, app::Action action) {
  popout::close(ui);
  app.later(std::move(action));
}

MenuItems perk_items(App& app, Snowflake guild) {
  const auto open_boosts = [guild](App& app) {
    guild_pages::open_guild_page(app, guild, guild_pages::GuildPageKind::Boosts);
  };
  MenuItems items{{.label = "Server Boost", .action = open_boosts, .icon = icons::BOOST}};
  if (const auto tag = server_tag::offered_tag(*store::guild(app.store(), guild)))
    items.push_back({.draw = [&app, guild, tag](Ui& ui) {
      if (server_tag_row(ui, *tag)) choose(app, ui, [guild](App& app) { server_tag::open_adopt_dialog(app, guild); });
    }});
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
  if (app::place(app).guild != guild || !store::guild(app.store(), guild)) return {};
  MenuItem hide_muted = guild_menu::hide_muted_item(app, guild);
  hide_muted.icon = icons::SPOILER;
  return menu::grouped<app::Action>(
      {perk_items(app, guild),
       running_items(app, guild),
       preference_items(app, guild),
       {guild_menu::server_profile_item(guild), std::move(hide_muted)},
       grave_items(app, guild),
       {copy_item("Copy Server ID", to_string(guild), icons::COPY_ID, "Server ID copied.")}});
}

// This menu has rows of its own, lower and quieter than those of a context menu.
MenuItems in_own_rows(App& app, MenuItems items) {
  for (MenuItem& item : items) {
    if (item.draw) continue;
    if (item.label.empty())
      item.draw = server_menu_separator;
    else
      item = {.draw = [&app, item](Ui& ui) {
        if (server_menu_row(ui, item)) choose(app, ui, item.action);
      }};
  }
  return items;
}

}

bool is_open(App& app) {
  return context_menu::is_open(app, ID);
}

void toggle(App& app, Snowflake guild, const Rect& button, const Rect& header) {
  const popout::Popout place{.id = ID,
                             .side = popout::Side::Below,
                             .opener = button,
                             .width = header.width() - 16,
                             .frame = Frame{.inner = Margin::same(6)},
                             .gap = header.max.y + 4 - button.max.y};
  context_menu::toggle(app, place, [=](App& app) { return in_own_rows(app, items(app, guild)); });
}

}
