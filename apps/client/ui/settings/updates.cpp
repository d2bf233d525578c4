/*
 * Shows what the updater is doing and carries a restart into a new version through to its end.
 * Each frame the rows take one snapshot of the updater and derive the text, its colour and the
 * button from it. Restart Now leads to restart_into_update, which restarts at once or, during a
 * call, only raises asks_to_leave_call. draw_update_question picks that flag up, shows the dialog
 * and restarts when the user confirms, so the flag is all that links the two.
 */
#include "ui/settings/updates.h"

#include <algorithm>

#include "app/account/session.h"
#include "base/log.h"
#include "calls/voice_call.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"

namespace ui::settings {
namespace {

using updater::UpdateState;

constexpr std::string_view LOG = "talverno::ui::updates";

std::string text_of(const UpdateState& state) {
  const auto of_version = [&](const char* text) {
    // A total of 0 gives 0 percent instead of a division by zero. The division rounds down and the
    // result is capped: 199 of 200 gives 99, and 210 of 200 gives 100 rather than 105.
    const uint64_t percent = state.total ? std::min<uint64_t>(state.done * 100 / state.total, 100) : 0;
    return i18n::translate_format(text, {{"version", state.version}, {"percent", std::to_string(percent)}});
  };
  switch (state.phase) {
  case UpdateState::Idle:
    return std::string(i18n::translate("TalVerno hasn't looked for updates yet."));
  case UpdateState::Checking:
    return std::string(i18n::translate("Checking for updates…"));
  case UpdateState::UpToDate:
    return i18n::translate_format("TalVerno is up to date. Last checked: {time}",
                                  {{"time", format::log_time(state.checked_at)}});
  case UpdateState::Downloading:
    return of_version("Downloading TalVerno {version}… {percent}%");
  case UpdateState::Installing:
    return of_version("Installing TalVerno {version}…");
  case UpdateState::Ready:
    return of_version("TalVerno {version} is installed and starts next time.");
  case UpdateState::Failed:
    // The message is shown as the updater worded it, with no translation here.
    return state.message;
  case UpdateState::TakenBack:
    return of_version("TalVerno {version} couldn't start here, so the version before it is back.");
  }
}

}

void draw_update_rows(App& app, Ui& ui) {
  updater::Updater* updater = app.state<Updates>().updater.get();
  if (!updater) return void(description(ui, "This copy of TalVerno doesn't update itself."));
  // The row edits a copy, which goes back through set_auto_update only when the user has toggled
  // it.
  if (bool on = updater->auto_update(); toggle_row(ui, "Update automatically", on)) updater->set_auto_update(on);

  // A copy for the whole frame, so that text, colour and button agree even if the updater moves on
  // meanwhile.
  const UpdateState state = updater->snapshot();
  const auto& colours = palette::current();
  ui.space(12);
  label(ui, text_of(state), fonts::plain(14),
        state.phase == UpdateState::Failed ? palette::legible(colours.danger) : colours.text_normal);
  ui.space(12);
  if (state.phase == UpdateState::Ready) {
    if (button(ui, "Restart Now", {.kind = ButtonKind::Confirm}).clicked()) app.later(restart_into_update);
    return;
  }
  const char* caption = state.phase == UpdateState::TakenBack ? "Try Again" : "Check for Updates";
  // Disabled while the updater is busy, so this button can't ask for a second check during the
  // first.
  if (button(ui, caption, {.kind = ButtonKind::Neutral, .enabled = !state.is_busy()}).clicked()) updater->check_now();
}

void restart_into_update(App& app) {
  if (voice_call::current(app)) {
    // Nothing restarts on this path: the request lives on only in this flag, until the dialog is
    // answered.
    app.state<Updates>().asks_to_leave_call = true;
    return;
  }
  log::info(LOG, "updater: restarting into the new version");
  app::restart(app);
}

void draw_update_question(App& app, Context& ctx) {
  bool& asks = app.state<Updates>().asks_to_leave_call;
  if (!asks) return;
  const modal::Dialog dialog{.id = "update_confirm",
                             .title = "Briefly leave voice?",
                             .confirm = "Update anyway!",
                             .kind = ButtonKind::Danger,
                             .width = 398,
                             .foot = modal::Foot::Halves,
                             .enter_confirms = true};
  const modal::Answer answer = modal::show(ctx, dialog, [](Ui& ui) {
    description(ui,
                "Updating TalVerno while in a voice channel will cause you to leave briefly. You’re probably going to "
                "update anyway but, you know, just warning you.");
  });
  // Open keeps the dialog for the next frame; a yes or a no lowers the flag, or the question would
  // come back at once.
  asks = answer == modal::Open;
  if (answer != modal::Confirmed) return;
  // The call isn't left here, since the restart may still fail: ending the program hangs up, and its next start offers
  // to rejoin.
  log::info(LOG, "updater: leaving the call to restart into the new version");
  // Goes straight to app::restart, as restart_into_update would find the call still running and
  // ask again.
  app.later(app::restart);
}

}
