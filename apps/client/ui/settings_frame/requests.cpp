#include "ui/settings_frame/requests.h"

#include <algorithm>
#include <utility>

#include "app/account/login_state.h"
#include "store/channels.h"
#include "ui/settings_frame/open_window.h"

namespace ui::settings_frame {
namespace {

// The old data shows until the answers are here.
void ask_anew(App& app) {
  for (const std::string& path : app.state<OpenWindow>().loaded) app::reload(app, {.path = path});
}

void note_answered(App& app, const app::AccountId& account, const Sending& sent) {
  auto& all = app::login_state<Sendings>(app, account).all;
  if (const auto one = std::ranges::find(all, sent); one != all.end()) all.erase(one);
}

}

app::Afterwards rest_is_lost(const char* failure) {
  return [failure](App& app, const auto&, const app::ApiError* refusal) {
    app::toast_failure(app, failure, refusal ? *refusal : app::ApiError({"no answer"}));
  };
}

bool is_sending(App& app, const routes::Call& call) {
  return std::ranges::count(app::login_state<Sendings>(app).all, Sending{call.method, call.path, call.record}) > 0;
}

Opening opening(App& app) {
  return app.state<OpenWindow>().opening;
}

uint64_t note_load(App& app, const routes::Call& call) {
  auto& open = app.state<OpenWindow>();
  open.loaded.insert(call.path);
  return open.page_visit;
}

void server_changed(App& app, Snowflake guild) {
  const auto& open = app.state<OpenWindow>();
  if (open.window && (open.target == guild || store::guild_of(app.store(), open.target) == guild)) ask_anew(app);
}

void session_began(App& app) {
  ask_anew(app);
}

void send_any(App& app, const routes::Call& call, const char* failure, app::Callback<void*> succeeded) {
  const auto refused = [failure](App& app, const app::ApiError& error) { app::toast_failure(app, failure, error); };
  if (!succeeded.afterwards) succeeded.afterwards = app::toast_for(failure, nullptr).afterwards;
  send_any(app, call, refused, std::move(succeeded));
}

void send_any(App& app, const routes::Call& call, app::Refused refused, app::Callback<void*> succeeded) {
  if (!succeeded.afterwards) succeeded.afterwards = app::toast_for(app::CHANGE_FAILURE, nullptr).afterwards;
  auto& open = app.state<OpenWindow>();
  const auto account = app::account_in_use(app);
  const Sending sent = app::login_state<Sendings>(app, account).all.emplace_back(call.method, call.path, call.record);
  const std::shared_ptr<AnyDraft> saved_draft = open.draft_being_sent;
  if (saved_draft) ++saved_draft->unanswered;
  // If the window has closed, a save of several steps goes on in a copy of it, which shares the states of its pages.
  const auto answered = [=, window = open](App& app, app::AnyAnswer& answer, AsOf as_of) mutable {
    auto& open = app.state<OpenWindow>();
    const bool has_closed = open.opening != window.opening;
    if (has_closed) std::swap(open, window);
    note_answered(app, account, sent);
    open.draft_being_sent = saved_draft;
    answer ? succeeded(app, answer->get(), as_of) : refused(app, answer.error());
    open.draft_being_sent.reset();
    if (has_closed) std::swap(open, window);
    // Somebody else may have changed or deleted what the page shows.
    if (!answer && !answer.error().leaves_open()) ask_anew(app);
    if (saved_draft) note_save_answered(app, saved_draft, answer ? nullptr : &answer.error());
  };
  // By now nothing puts the answer where the page reads it, or sends the next step of a save. So whatever isn't saved
  // yet counts as an unsaved change.
  const auto afterwards = [=, tell = succeeded.afterwards](App& app, const auto& asked, const app::ApiError* refusal) {
    note_answered(app, account, sent);
    tell(app, asked, refusal);
    if (saved_draft) --saved_draft->unanswered;
    if (saved_draft && refusal) saved_draft->came_back = refusal->text;
    ask_anew(app);
  };
  app::request_any(app, call, {answered, afterwards});
}

}
