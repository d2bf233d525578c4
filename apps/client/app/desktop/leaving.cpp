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
  const Ending& ending = app.state<Leaving>().endings.front();
  Losses lost = ending.account ? losses(app, *ending.account) : losses(app);
  lost.call = ending.ends_call;
  return lost;
}

void turn_to_first_ending(App& app) {
  auto& leaving = app.state<Leaving>();
  leaving.asked = {};
  leaving.since = app.ctx().input().time;
  app.ctx().request_redraw();
}

void begin(App& app, std::optional<AccountId> account, Action last, Action stays, bool ends_call = false) {
  auto& endings = app.state<Leaving>().endings;
  auto ending = std::ranges::find(endings, account, &Ending::account);
  if (ending == endings.end()) {
    if (account) ending = std::ranges::find(endings, std::optional<AccountId>(), &Ending::account);
    ending = endings.insert(ending, {.account = std::move(account)});
    if (ending == endings.begin()) turn_to_first_ending(app);
  }
  if (last) ending->last = std::move(last);
  if (stays) ending->stays = std::move(stays);
  ending->ends_call = ends_call;
}

void end(App& app) {
  auto& endings = app.state<Leaving>().endings;
  const Ending ending = std::move(endings.front());
  endings.erase(endings.begin());
  turn_to_first_ending(app);
  ending.last ? ending.last(app) : quit_at_once(app);
}

}

Losses losses(App& app) {
  if (app.state<Session>().demo) return {};
  Losses lost{.messages = is_sending(app), .drafts = !keep_drafts_now(app)};
  lost.changes = has_unanswered_changes(app) || (app.link().has_errands() && !lost.messages);
  lost.forms = app.state<UnsavedForms>().any;
  for_each_draft(app, [&](Snowflake, const Draft& draft) {
    lost.files |= !drafts::names_of_files(draft).empty();
    lost.changes |= lost.drafts && !draft.outbox.deletions.empty();
  });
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
    lost.changes |= !draft.outbox.deletions.empty();
    if (!has_words(draft)) continue;
    lost.drafts = true;
    if (is_running) lost.places.push_back(channel);
  }
  if (!is_running) return lost;
  lost.changes |= has_unanswered_changes(app) || (app.link().has_errands() && !lost.messages);
  lost.forms = app.state<UnsavedForms>().any;
  return lost;
}

bool may_quit_at_once(App& app) {
  return app.state<Leaving>().endings.empty() && !losses(app).any();
}

void leave(App& app, Action last, Action stays, bool ends_call) {
  if (!ends_call && may_quit_at_once(app)) return last ? last(app) : quit_at_once(app);
  begin(app, {}, std::move(last), std::move(stays), ends_call);
}

void leave_account(App& app, const AccountId& account, Action last) {
  if (!losses(app, account).any()) return last(app);
  begin(app, account, std::move(last), {});
}

void go_on_leaving(App& app, toolkit::Context& ctx) {
  constexpr double NEXT_LOOK = 0.1, WHILE_IT_ASKS = 1;
  auto& leaving = app.state<Leaving>();
  if (leaving.endings.empty()) return;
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
  for (const Ending& ending : std::exchange(app.state<Leaving>(), {}).endings)
    if (ending.stays) ending.stays(app);
}

bool log_out_at_exit(App& app) {
  auto endings = std::exchange(app.state<Leaving>(), {}).endings;
  std::erase_if(endings, [&](const Ending& ending) {
    const Losses lost = ending.account ? losses(app, *ending.account) : Losses();
    return !ending.account || lost.forms || lost.files || lost.drafts;  // its user hasn't agreed to that
  });
  for (const Ending& ending : endings) ending.last(app);
  return !endings.empty();
}

void stay_after_failure(App& app) {
  if (app.state<Leaving>().endings.empty()) return;
  answer_leaving(app, false);
  show_window(app);
}

}
