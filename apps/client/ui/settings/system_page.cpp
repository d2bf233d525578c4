/*
 * Draws the System page: two switches for the window and a list of the built-in shortcuts. The
 * switches write to preference records and queue a save, while the list is read from
 * DEFAULT_KEYBINDS and changes nothing.
 */
#include <ranges>

#include "base/text/strings.h"
#include "local/prefs/appearance.h"
#include "local/prefs/notifications.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings/keybinds.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/key_cap.h"
#include "ui/widgets/label.h"

namespace ui::settings {
namespace {

void draw_window(App& app, Ui& ui) {
  preference_row(app, ui, "Close to the tray", app.state<prefs::Notifications>().minimize_to_tray,
                 "TalVerno keeps running in the tray, if your desktop has one.");
  auto& chosen = app.state<prefs::Appearance>().windows_title_bar;
  // An unset choice shows as off and stays unset until the user flips the switch.
  if (bool on = chosen.value_or(false); toggle_row(ui, "Use the system's title bar", on)) {
    chosen = on;
    // Tells the open window at once; the save merely keeps the choice.
    ui.ctx().send({.kind = WindowCommand::Decorations, .flag = on});
    app.later(prefs::save);
  }
}

void keybind_row(Ui& ui, const Keybind& bind) {
  setting_row(ui, bind.action, {}, [&](Ui& ui) {
    ui.spacing().x = 4;
    const auto keys = text::words(bind.keys);
    // The keys are drawn from last to first, and a "|" becomes a gap: "A B | C" draws C, the gap,
    // B, A. The cast to void gives both branches the same type.
    for (const std::string_view key : keys | std::views::reverse) key == "|" ? ui.space(4) : void(key_cap(ui, key));
  }).describe(WidgetNode::Other, spoken_keybind(bind));
}

// Used for the drawn text and in SECTIONS, so both have the same wording with {keys} still in it.
constexpr char ABOUT_KEYBINDS[] = "TalVerno's built-in keyboard shortcuts. {keys} shows them anywhere.";

void draw_keybinds(App&, Ui& ui) {
  description(ui, i18n::translate_format(ABOUT_KEYBINDS, {{"keys", i18n::translate("Ctrl + /")}}));
  for (const Keybind& bind : DEFAULT_KEYBINDS) {
    // An entry without keys is a heading for those that follow it.
    if (!bind.keys.empty()) {
      keybind_row(ui, bind);
      continue;
    }
    ui.space(16);
    label(ui, bind.action, fonts::bold(14), palette::current().text_muted);
    ui.space(10);
  }
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Window", draw_window, {"Close to the tray", "Use the system's title bar"}},
    {"Default Keybinds", draw_keybinds, {ABOUT_KEYBINDS}},
};

}

constexpr settings_frame::Page SYSTEM_PAGE{
    .key = "SYSTEM", .title = "System", .icon = icons::SETTINGS, .sections = SECTIONS};

}
