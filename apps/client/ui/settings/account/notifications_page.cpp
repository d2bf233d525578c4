#include "app/desktop/tray.h"
#include "app/settings/user_settings.h"
#include "local/prefs/notifications.h"
#include "local/prefs/voice.h"
#include "platform/product.h"
#include "text/i18n.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::settings {
namespace {

constexpr Choice<uint32_t> AWAY_AFTER[] = {
    {60, "1 minute"}, {120, "2 minutes"}, {300, "5 minutes"}, {600, "10 minutes"}};

void show_test_notification(App& app) {
  app::show_notification(app, product::NAME, std::string(i18n::translate("This is how a new message is announced.")),
                         {});
}

void draw_overview(App& app, Ui& ui) {
  auto& wanted = app.state<prefs::Notifications>();
  preference_row(app, ui, "Desktop notifications", wanted.desktop_notifications, "For direct messages and mentions.");
  setting_row(ui, "Test notification", "If none appears, your desktop is holding them back.", [&](Ui& ui) {
    if (button(ui, "Show", {.kind = ButtonKind::Neutral}).clicked()) app.later(show_test_notification);
  });
  preference_row(app, ui, "Unread badge", wanted.unread_badge, "On the program's icon.");
  uint32_t seconds = app::afk_timeout(app);
  if (select_row(ui, Id::of("afk_timeout"), "Away after", seconds, AWAY_AFTER,
                 "From then on your phone gets the notifications, too."))
    app.later([seconds](App& app) { app::set_afk_timeout(app, seconds); });
}

void draw_sounds(App& app, Ui& ui) {
  auto& wanted = app.state<prefs::Notifications>();
  const bool has_sounds = !wanted.sounds_off;
  preference_row(app, ui, "New message", wanted.sound_message, {}, has_sounds);
  preference_row(app, ui, "New message in the channel I'm reading", wanted.sound_current_channel, {}, has_sounds);
  preference_row(app, ui, "Incoming ring", wanted.sound_ring, {}, has_sounds && app.state<prefs::VoicePrefs>().sounds);
  preference_row(app, ui, "Disable all notification sounds", wanted.sounds_off);
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Overview", draw_overview, {"Desktop notifications", "Test notification", "Unread badge", "Away after"}},
    {"Sounds",
     draw_sounds,
     {"New message", "New message in the channel I'm reading", "Incoming ring", "Disable all notification sounds"}},
};

}

constexpr settings_frame::Page NOTIFICATIONS_PAGE{
    .key = "NOTIFICATIONS", .title = "Notifications", .icon = icons::NOTIFICATIONS, .sections = SECTIONS};

}
