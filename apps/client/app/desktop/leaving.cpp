#include "app/desktop/leaving.h"

#include <algorithm>
#include <utility>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/desktop/window.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "backend/link.h"
#include "toolkit/context.h"

namespace app {
namespace {

constexpr double PATIENCE = 3;  // seconds, for what is on its way

bool has_words(const Draft& draft) {
  return std::ranges::any_of(drafts::texts_in(draft),
                             [](const drafts::UnsentText& one) { return !one.text.empty() && !one.is_on_its_way; });
}

Losses current_losses(App& app) {
  const auto& account = app.state<Leaving>().account;
  return account ? losses(app, *account) : losses(app);
}

void begin(App& app, std::optional<AccountId> account, Action last, Action stays) {
  auto& leaving = app.state<Leaving>();
  // Whoever quits while a login ends, or the other way round, means what they said last.
  if (!leaving.is_wanted || leaving.account != account)
    leaving = {.is_wanted = true, .account = std::move(account), .since = app.ctx().input().time};
  if (last) leaving.last = std::move(last);
  if (stays) leaving.stays = std::move(stays);
  app.ctx().request_redraw();
}

void end(App& app) {
  const Leaving leaving = std::exchange(app.state<Leaving>(), {});
  leaving.last ? leaving.last(app) : quit_at_once(app);
}

}

Losses losses(App& app) {
  if (app.state<Session>().demo) return {};
  Losses lost{.messages = is_sending(app), .drafts = !keep_drafts_now(app)};
  lost.changes = has_unanswered_changes(app) || (app.link().has_errands() && !lost.messages);
  lost.forms = app.state<UnsavedForms>().any;
  for_each_draft(app, [&](Snowflake, const Draft& draft) { lost.files |= !drafts::names_of_files(draft).empty(); });
  return lost;
}

Losses losses(App& app, const AccountId& account) {
  if (app.state<Session>().demo) return {};
  const auto& [drafts, are_all] = known_drafts(app, account);
  Losses lost{.drafts = !are_all && drafts::are_kept(account)};
  const bool is_running = account == app.state<Session>().account;
  for (const auto& [channel, draft] : drafts) {
    lost.messages |= is_sending(draft);
    lost.files |= !drafts::names_of_files(draft).empty();
    if (!has_words(draft)) continue;
    lost.drafts = true;
    if (is_running) lost.places.push_back(channel);
  }
  if (!is_running) return lost;
  lost.changes = has_unanswered_changes(app) || (app.link().has_errands() && !lost.messages);
  lost.forms = app.state<UnsavedForms>().any;
  return lost;
}

void leave(App& app, Action last, Action stays) {
  if (!losses(app).any()) return last ? last(app) : quit_at_once(app);
  begin(app, {}, std::move(last), std::move(stays));
}

void leave_account(App& app, const AccountId& account, Action last) {
  if (!losses(app, account).any()) return last(app);
  begin(app, account, std::move(last), {});
}

void go_on_leaving(App& app, toolkit::Context& ctx) {
  constexpr double NEXT_LOOK = 0.1, WHILE_IT_ASKS = 1;
  auto& leaving = app.state<Leaving>();
  if (!leaving.is_wanted) return;
  const Losses lost = current_losses(app);
  if (!lost.any()) return end(app);
  ctx.request_redraw_after(leaving.asked.any() ? WHILE_IT_ASKS : NEXT_LOOK);
  const bool is_patient = ctx.input().time - leaving.since < PATIENCE;
  const bool may_still_arrive = is_patient && (lost.messages || lost.changes);
  if (may_still_arrive && !leaving.asked.any()) return;
  if (!leaving.asked.any()) show_window(app);
  leaving.asked = lost;
}

void answer_leaving(App& app, bool gives_up) {
  if (gives_up) return end(app);
  const Leaving leaving = std::exchange(app.state<Leaving>(), {});
  if (leaving.stays) leaving.stays(app);
}

void stay_after_failure(App& app) {
  if (!app.state<Leaving>().is_wanted) return;
  answer_leaving(app, false);
  show_window(app);
}

}
