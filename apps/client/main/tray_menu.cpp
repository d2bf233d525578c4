#include "main/tray_menu.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/desktop/window.h"
#include "app/mailbox.h"
#include "local/accounts.h"
#include "ui/settings/window.h"
#include "ui/settings_frame/question.h"

namespace client {
namespace {

using app::App;

void show_about(App& app) {
  app::show_window(app);
  ui::settings::open(app, "ABOUT");
}

void reset(App& app) {
  app.state<ResetWanted>().is_wanted = true;
  app::quit_at_once(app);
}

// The desktop asks for the password of a locked keyring. If the user doesn't enter it, a question says what a reset
// would leave in the keyring.
void open_keyring_and_reset(App& app) {
  app::run_in_thread(app, "reset", [list = app.state<accounts::Saved>().list](const app::Mailbox& mail) {
    const auto is_locked = [](const accounts::Account& account) {
      const auto login = accounts::login(account.id);
      return !login && login.error() == secret_store::WhyMissing::Locked;
    };
    if (std::ranges::none_of(list, is_locked)) return mail(reset);
    mail([](App& app) {
      ui::settings_frame::ask(app,
                              {.title = "Reset TalVerno",
                               .text =
                                   "The system's credential store is locked. Your saved login would stay there, and "
                                   "still be valid. Reset TalVerno all the same?",
                               .confirm = "Yes"},
                              reset);
    });
  });
}

void ask_to_reset(App& app) {
  app::show_window(app);
  const ui::settings_frame::Question question{
      .title = "Reset TalVerno",
      .text = "Reset TalVerno?\n\nThis logs you out, clears TalVerno's cache and resets all of its settings. TalVerno "
              "restarts afterwards.",
      .confirm = "Yes"};
  ui::settings_frame::ask(app, question, open_keyring_and_reset);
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
