#include "main/tray_menu.h"

#include "app/account/session.h"
#include "app/desktop/window.h"
#include "ui/settings/window.h"
#include "ui/settings_frame/question.h"

namespace client {
namespace {

using app::App;

void show_about(App& app) {
  app::show_window(app);
  ui::settings::open(app, "ABOUT");
}

void ask_to_reset(App& app) {
  app::show_window(app);
  const ui::settings_frame::Question question{
      .title = "Reset TalVerno",
      .text = "Reset TalVerno?\n\nThis logs you out, clears TalVerno's cache and resets all of its settings. TalVerno "
              "restarts afterwards.",
      .confirm = "Yes"};
  ui::settings_frame::ask(app, question, [](App& app) {
    app.state<ResetWanted>().is_wanted = true;
    app::quit_at_once(app);
  });
}

constexpr app::TrayItem MENU[] = {
    {"Open", app::show_window}, {"About", show_about}, {"Reset TalVerno", ask_to_reset}, {},
    {"Restart", app::restart},  {"Quit", app::quit},
};

}

std::span<const app::TrayItem> tray_menu() {
  return MENU;
}

}
