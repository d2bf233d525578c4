/*
 * Builds the bell's menu from items that the guild menu provides and leaves its opening, placing
 * and closing to context_menu, under one fixed id.
 */
#include "ui/chat/header/notification_menu.h"

#include <utility>

#include "ui/guild_menu/notification_items.h"

namespace ui::chat::notification_menu {
namespace {

constexpr std::string_view ID = "header_notifications";

context_menu::MenuItems items(App& app, Snowflake channel) {
  auto mute = guild_menu::channel_mute_item(app, channel, "Mute Channel", "Unmute Channel");
  if (!mute.children.empty()) mute.description = "Stop notifications and unreads";
  // Takes only the children of the notifications item, so that its choices stand directly in this
  // menu, beside the mute item.
  return menu::grouped<app::Action>(
      {{std::move(mute)}, guild_menu::channel_notifications_item(app, channel, "Use Category Default").children});
}

}

void toggle(App& app, Snowflake channel, const Rect& bell) {
  context_menu::toggle(
      app, {.id = ID, .side = popout::Side::Below, .opener = bell}, [=](App& app) { return items(app, channel); },
      app::Lives::Channel);
}

bool is_open(App& app) {
  return context_menu::is_open(app, ID);
}

}
