#include "app/desktop/leaving.h"

#include <algorithm>
#include <utility>

#include "app/account/session.h"
#include "app/desktop/window.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/unanswered_changes.h"
#include "backend/link.h"
#include "toolkit/context.h"

namespace app {
namespace {

constexpr double PATIENCE = 3;  // seconds, for what is on its way

bool has_failed_with_files(const SentMessage& sent) {
  return sent.state == SentMessage::Failed && !sent.message.attachments.empty();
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
  for_each_draft(app, [&](Snowflake, const Draft& draft) {
    lost.files |= !draft.files.empty() || std::ranges::any_of(draft.sent, has_failed_with_files);
  });
  return lost;
}

void leave(App& app, Action last, Action stays) {
  if (!losses(app).any()) return last ? last(app) : quit_at_once(app);
  auto& leaving = app.state<Leaving>();
  if (!leaving.is_wanted) leaving = {.is_wanted = true, .since = app.ctx().input().time};
  if (last) leaving.last = std::move(last);
  if (stays) leaving.stays = std::move(stays);
  app.ctx().request_redraw();
}

void go_on_leaving(App& app, toolkit::Context& ctx) {
  constexpr double NEXT_LOOK = 0.1;
  auto& leaving = app.state<Leaving>();
  if (!leaving.is_wanted) return;
  const Losses lost = losses(app);
  if (!lost.any()) return end(app);
  ctx.request_redraw_after(NEXT_LOOK);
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
