/*
 * Builds the Experimental page, whose rows edit the stored experiments in place. Most rows are
 * plain preferences; the request log also has a window, which its switch and its button open and
 * close through show_request_log.
 */
#include "local/prefs/experiments.h"
#include "ui/request_log/window.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::settings {
namespace {

void show_request_log(App& app, bool open) {
  if (open) settings_frame::close(app);  // the settings would cover the log
  request_log::show(app, open);
}

void draw_request_log(App& app, Ui& ui, bool& is_on) {
  if (toggle_row(ui, "Request Log", is_on, "A window that lists what TalVerno asks of the network."))
    app.later([is_on](App& app) {
      prefs::save(app);
      show_request_log(app, is_on);
    });
  if (!is_on) return;
  // Read once, so a click does what the label said.
  const bool is_open = request_log::is_open(app);
  if (button(ui, is_open ? "Close Request Log" : "Open Request Log", {.kind = ButtonKind::Neutral}).clicked())
    app.later([is_open](App& app) { show_request_log(app, !is_open); });
  ui.space(16);
}

void draw_experiments(App& app, Ui& ui) {
  prefs::Experiments& experiments = app.state<prefs::Advanced>().experiments;
  preference_row(app, ui, "Spam Warnings", experiments.spam_warnings,
                 "A warning before Discord might take you for a robot.");
  draw_request_log(app, ui, experiments.request_log);
  preference_row(app, ui, "Spotify Controller", experiments.spotify_player, "A small player above your account panel.");
  preference_row(app, ui, "Save frequent emoji to my account", experiments.emoji_sync);
}

// The listed names repeat the rows' labels, so rename both together.
constexpr settings_frame::Section SECTIONS[] = {
    {"Experiments",
     draw_experiments,
     {"Spam Warnings", "Request Log", "Spotify Controller", "Save frequent emoji to my account"}},
};

}

constexpr settings_frame::Page EXPERIMENTAL_PAGE{
    .key = "EXPERIMENTAL", .title = "Experimental", .icon = icons::NEW_PLAYER, .sections = SECTIONS};

}
