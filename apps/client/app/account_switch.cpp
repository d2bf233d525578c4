#include "app/account_switch.h"

#include <algorithm>
#include <thread>

#include "app/navigation.h"
#include "app/remembered_place.h"
#include "app/session.h"
#include "app/theme.h"
#include "app/toasts.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/log.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "store/store.h"
#include "toolkit/context.h"

namespace app {
namespace {

constexpr const char* LOG = "talverno::app";

accounts::Saved& saved(App& app) {
  return app.state<accounts::Saved>();
}

void keep_login(App& app, Snowflake owner, const std::string& token) {
  constexpr const char* NOT_KEPT =
      "Talvern couldn't save your login in the system's credential store, so you'll have to log in again next time.";
  const bool is_kept = accounts::keep_login(owner, token, app.state<Session>().server).has_value();
  accounts::activate(saved(app), owner);
  const auto says_so = [shown = i18n::translate(NOT_KEPT)](const Toast& toast) { return toast.text.shown() == shown; };
  if (!is_kept && std::ranges::none_of(app.state<Toasts>().list, says_so)) toast_error(app, NOT_KEPT);
}

// Nothing of one account may show under another.
void reset_for_account(App& app) {
  save_place(app);
  auto& session = app.state<Session>();
  session.account.reset();
  session.connection = Connection::None;
  session.trouble.clear();
  app.store() = store::Store();
  app.end(Lives::Account);
  app.ctx().forget_all_images();
  apply_theme(app);
}

struct NextAccount {
  Snowflake id;
  std::string token;
};

std::optional<NextAccount> first_with_login(App& app) {
  for (const accounts::Account& account : saved(app).list)
    if (auto token = accounts::login(account.id, app.state<Session>().server)) return NextAccount{account.id, *token};
  return {};
}

// The next saved account takes its place, or the login screen.
void forget_active_account(App& app) {
  if (const auto account = std::exchange(app.state<Session>().account, {})) accounts::forget(saved(app), *account);
  const auto next = first_with_login(app);
  reset_for_account(app);
  if (next) {
    accounts::activate(saved(app), next->id);
    return start_session(app, next->id, next->token);
  }
  if (!saved(app).file.empty()) std::thread(data_folders::wipe_shared_caches).detach();
  auto& session = app.state<Session>();
  session.token.clear();
  session.wanted = false;
}

// The running session goes on behind it.
void open_login_screen(App& app) {
  save_place(app);
  auto& session = app.state<Session>();
  app.state<LoginScreen>() = {.adds_account = session.account.has_value()};
  session.wanted = false;
}

std::string farewell(App& app, bool was_short) {
  if (was_short)
    return std::string(i18n::translate("Discord ended this login moments after it started. Repeated logins can get an "
                                       "account flagged, so don't keep retrying."));
  if (const auto& me = app.store()->me)
    return i18n::translate_format("Discord ended {name}'s session. Log in again.", {{"name", me->username}});
  return std::string(i18n::translate("Discord ended this session. Log in again."));
}

}

void login_with_token(App& app, std::string token, std::string server) {
  auto& session = app.state<Session>();
  auto& screen = app.state<LoginScreen>();
  const auto owner = accounts::owner(token);
  const bool is_another = session.account && owner != session.account;
  screen = {.signed_in = std::chrono::steady_clock::now()};
  if (is_another || session.server != server) reset_for_account(app);
  session.server = std::move(server);
  if (const auto& file = saved(app).file; !file.empty())
    accounts::save_server(file.parent_path() / "server", session.server);
  if (!session.demo) {
    if (owner)
      keep_login(app, *owner, token);
    else
      log::info(LOG, "login: the token doesn't say whose it is; saved once Discord does");
  }
  log::info(LOG, "login: connecting");
  start_session(app, owner, std::move(token));
}

void save_account(App& app) {
  const auto& me = app.store()->me;
  auto& session = app.state<Session>();
  if (!me || session.demo) return;
  if (session.account != me->id) {
    if (!session.token.empty()) keep_login(app, me->id, session.token);
    session.account = me->id;
  }
  accounts::refresh(saved(app), *me);
}

void switch_account(App& app, Snowflake account) {
  auto& session = app.state<Session>();
  if (session.account == account && session.wanted) return;
  auto token = accounts::login(account, session.server);
  if (!token) {
    // It stays in the list: its login may be another server's, or the desktop's secrets are locked.
    toast_error(app, "That account needs to log in again.");
    return open_login_screen(app);
  }
  log::info(LOG, "accounts: switching account");
  app.state<LoginScreen>() = {};
  reset_for_account(app);
  accounts::activate(saved(app), account);
  start_session(app, account, std::move(*token));
}

void begin_add_account(App& app) {
  if (saved(app).list.size() >= accounts::MOST)
    return toast_error(app,
                       i18n::translate_format("You can switch between up to {n} accounts.", {{"n", accounts::MOST}}));
  open_login_screen(app);
}

void return_to_account(App& app) {
  app.state<LoginScreen>() = {};
  app.state<Session>().wanted = true;
}

void log_out(App& app) {
  send_command(app.link(), commands::LogOut{});
  if (!app.state<Session>().demo) return forget_active_account(app);
  reset_for_account(app);
  start_session(app, {}, "demo");
}

void session_ended(App& app, std::string_view reason) {
  constexpr std::chrono::seconds SHORT{120};
  log::warn(LOG, "{} (login {})", reason, accounts::fingerprint(app.state<Session>().token));
  const auto signed_in = std::exchange(app.state<LoginScreen>().signed_in, {});
  const bool was_short = signed_in && std::chrono::steady_clock::now() - *signed_in < SHORT;
  if (was_short) log::warn(LOG, "login: Discord ended a login that started moments ago");
  std::string text = farewell(app, was_short);
  forget_active_account(app);
  if (app.state<Session>().wanted)
    toast_error(app, text);
  else
    app.state<LoginScreen>().error = std::move(text);
}

}
