#include "app/desktop/tray.h"

#include <algorithm>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/desktop/window.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "local/prefs/notifications.h"
#include "media/program_icon.h"
#include "platform/tray/tray.h"
#include "store/channels.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"

namespace app {
namespace {

using media::Badge;

struct Tray {
  std::optional<tray::Tray> icon;
  std::span<const TrayItem> items;
  tray::Menu labels;                                 // that the desktop shows now
  Badge badge;                                       // that the desktop shows now
  double next_look = 0;                              // at what is unread
  std::optional<discord::model::AccountId> account;  // in the last frame
  static constexpr auto lives = Lives::Program;
};

// The message of the last notification.
struct LastTold {
  std::optional<ToldMessage> message;
};

tray::Icon icon_with(Badge badge) {
  imaging::Picture picture = media::badged_program_icon(badge);
  return {picture.width, std::move(picture.rgba)};
}

tray::Menu labels_of(std::span<const TrayItem> items) {
  tray::Menu labels;
  for (const TrayItem& item : items) labels.emplace_back(item.label ? i18n::translate(item.label) : "");
  return labels;
}

Badge badge_for(App& app) {
  if (!app.state<prefs::Notifications>().unread_badge || !app.state<Session>().wanted) return {};
  const store::Store& store = app.store();
  if (const uint32_t mentions = store::unread_mention_count(store)) return {.is_shown = true, .count = mentions};
  return {.is_shown = std::ranges::any_of(store->guilds, [&](const auto& guild) {
            return !store::guild_muted(store, guild.first) && store::guild_has_unread(store, guild.first);
          })};
}

// Docks show a count; plain taskbars only show the window's icon.
void show_badge(Tray& tray, toolkit::Context& ctx, Badge badge) {
  tray.badge = badge;
  tray::Icon icon = icon_with(badge);
  ctx.send({.kind = toolkit::WindowCommand::Icon,
            .icon = drawcore::RgbaImage::from_unmultiplied({icon.side, icon.side}, icon.rgba)});
  tray.icon->set_look({.icon = std::move(icon),
                       .description = std::string(badge.is_shown ? i18n::translate("Unread messages") : ""),
                       .count = badge.count});
}

void open_notified_channel(App& app, Snowflake channel) {
  show_window(app);
  if (!store::channel(app.store(), channel)) return toast(app, "You do not have permission to view this channel.");
  if (app.state<LoginScreen>().adds_account) return_to_account(app);
  open_view(app, store::guild_of(app.store(), channel), channel);
  reveal_chat(app);
  toolkit::click_beside(app.ctx());
}

bool is_read_or_gone(const store::Store& store, const ToldMessage& told) {
  const store::Channel* channel = store::channel(store, told.channel);
  return !channel || told.id <= store::read_up_to(store, *channel);
}

void end_notification(App& app) {
  app.state<LastTold>().message.reset();
  if (auto& icon = app.state<Tray>().icon) icon->end_notification();
}

Action action_for(const Tray& tray, tray::Event event) {
  if (event.kind == tray::Event::IconClicked) return show_window;
  if (event.kind == tray::Event::MenuItemChosen) return tray.items[event.which].run;
  return [channel = Snowflake{event.which}](App& app) { open_notified_channel(app, channel); };
}

}

void start_tray(App& app, std::span<const TrayItem> menu) {
  auto& tray = app.state<Tray>();
  tray.items = menu;
  tray.labels = labels_of(menu);
  tray.icon.emplace(tray::Look{.icon = icon_with({})}, tray.labels, [ctx = app.ctx()] { ctx.request_redraw(); });
}

bool is_tray_shown(App& app) {
  const auto& icon = app.state<Tray>().icon;
  return icon && icon->is_shown();
}

void update_tray(App& app, toolkit::Context& ctx) {
  constexpr double SECONDS_BETWEEN_LOOKS = 1;
  auto& tray = app.state<Tray>();
  if (!tray.icon) return;
  for (const tray::Event& event : tray.icon->take_events()) app.later(action_for(tray, event));

  // A click would open the channel in whatever account is in use by then.
  const auto& account = app.state<Session>().account;
  if (std::exchange(tray.account, account) != account) end_notification(app);
  const double now = ctx.input().time;
  if (now < tray.next_look) return ctx.request_redraw_after(tray.next_look - now);
  tray.next_look = now + SECONDS_BETWEEN_LOOKS;
  if (const auto& told = app.state<LastTold>().message; told && is_read_or_gone(app.store(), *told))
    end_notification(app);
  if (const Badge badge = badge_for(app); badge != tray.badge) show_badge(tray, ctx, badge);
  if (auto labels = labels_of(tray.items); labels != tray.labels) tray.icon->set_menu(tray.labels = std::move(labels));
}

void show_notification(App& app, std::string title, std::string text, const ToldMessage& message) {
  app.state<LastTold>().message = message.id.value ? std::optional(message) : std::nullopt;
  if (auto& icon = app.state<Tray>().icon)
    icon->notify({.title = std::move(title),
                  .text = std::move(text),
                  .button = std::string(i18n::translate("Open")),
                  .icon = icon_with({}),
                  .tag = message.channel.value});
}

void end_notification_of(App& app, Snowflake message) {
  if (const auto& told = app.state<LastTold>().message; told && told->id == message) end_notification(app);
}

}
