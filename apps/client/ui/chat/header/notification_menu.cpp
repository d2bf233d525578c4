#include "ui/chat/header/notification_menu.h"

#include <optional>
#include <vector>

#include "ui/guild_menu/notification_items.h"

namespace ui::chat::notification_menu {
namespace {

struct NotificationMenu {
  std::optional<Snowflake> channel;
  Rect bell;
  static constexpr auto lives = app::Lives::Channel;
};

}

void toggle(App& app, Snowflake channel, const Rect& bell) {
  auto& menu = app.state<NotificationMenu>();
  menu = menu.channel ? NotificationMenu{} : NotificationMenu{channel, bell};
}

bool is_open(App& app) {
  return app.state<NotificationMenu>().channel.has_value();
}

void draw(App& app, Context& ctx) {
  auto& menu = app.state<NotificationMenu>();
  if (!menu.channel) return;
  guild_menu::MenuItem mute = guild_menu::channel_mute_item(app, *menu.channel, "Mute Channel", "Unmute Channel");
  if (!mute.children.empty()) mute.description = "Stop notifications and unreads";
  const auto items = menu::grouped<app::Action>(
      {{std::move(mute)}, guild_menu::channel_notifications_item(app, *menu.channel, "Use Category Default").children});
  const auto outcome =
      menu::show(ctx, {.id = "header_notifications", .side = popout::Side::Below, .opener = menu.bell}, items);
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu = {};
}

}
