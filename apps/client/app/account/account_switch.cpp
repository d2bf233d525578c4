/*
 * Moves the client between logins: by hand with a token, to another saved account, or out of one.
 * Tokens of saved accounts are not at hand here, so find_login asks the backend for them and
 * login_found goes on when the answer comes. Whatever the way, reset_for_account clears the old
 * account's data before start_session begins the next one. The session's number ties an answer to
 * the session that asked, and a changed number makes it stale.
 */
#include "app/account/account_switch.h"

#include <algorithm>
#include <thread>

#include "app/account/login_state.h"
#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/desktop/leaving.h"
#include "app/forms.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/remembered_place.h"
#include "app/requests.h"
#include "app/settings/plugins.h"
#include "app/settings/theme.h"
#include "app/toasts.h"
#include "app/wishes/calls.h"
#include "app/wishes/settings.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/log.h"
#include "discord/api/server.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "store/names.h"
#include "store/store.h"
#include "toolkit/context.h"
#include "toolkit/keyboard.h"

namespace app {
namespace {

constexpr const char* LOG = "talverno::app";

accounts::Saved& saved(App& app) {
  return app.state<accounts::Saved>();
}

void keep_login(App& app, const AccountId& account, const std::string& token) {
  send_command(app.link(), commands::KeepLogin{account, token});
  accounts::activate(saved(app), account);
}

// The answer comes to login_found, which gets this whole command back and reads from it what the
// login was wanted for and in which session.
void find_login(App& app, std::vector<AccountId> accounts, commands::FindLogin::Use use) {
  commands::FindLogin wanted{std::move(accounts), use, app.state<Session>().number};
  for (const accounts::Account& account : saved(app).list) wanted.listed.push_back(account.id);
  if (use == commands::FindLogin::Use::LogOut) wanted.errand = app.link().errand();
  send_command(app.link(), std::move(wanted));
}

// Tells reset_for_account what follows. On a reload the same draft is open again at once, so it
// isn't tidied away.
enum class Next : uint8_t { AnotherAccount, SameOne };

// Nothing of one account may show under another. What was typed is kept for its user.
void reset_for_account(App& app, Next next = Next::AnotherAccount) {
  // What is to be kept for the leaving user comes first, while the session still names the account
  // and the store still holds its data. Further down both are emptied.
  wishes::LeaveCall{}(app);
  wishes::SetSettingsAside{}(app);
  set_forms_aside(app);
  save_place(app);
  stop_awaiting(app);
  leave_questions(app);
  const auto open = place(app).channel;
  if (open && next == Next::AnotherAccount) tidy_draft(app, *open);  // after a reload the editor is open again
  auto& session = app.state<Session>();
  session.account.reset();
  session.connection = Connection::None;
  session.trouble.clear();
  const float saturation = app.store()->color_saturation;  // a preference of this machine
  // The saturation is part of the store, so it would go back to its default here without the copy.
  app.store() = store::Store();
  store::set_color_saturation(app.store(), saturation);
  // States that live as long as the program stay, among them LoginScreen, whose error must still
  // be there for the login form.
  app.end(Lives::Account);
  app.ctx().forget_all_images();
  apply_theme(app);
}

// The caches are wiped in a thread of their own, so the screen needn't wait for the disk.
void show_login_form(App& app) {
  if (!saved(app).file.empty()) std::thread(data_folders::wipe_shared_caches).detach();
  app.state<Session>().wanted = false;
}

// The next saved account takes the place of the one that was left. Without any, the login screen does.
void go_on_without(App& app, const std::optional<AccountId>& left) {
  // The account must leave the list before the others are gathered, or it would be tried again.
  // With A and B saved and A left, just B is asked for.
  if (left) accounts::forget(saved(app), *left);
  auto& session = app.state<Session>();
  ++session.number;  // late events of the old session must not end the next one
  session.token.clear();
  app.state<LoginScreen>().adds_account = false;  // there is none to return to
  std::vector<AccountId> others;
  for (const accounts::Account& account : saved(app).list) others.push_back(account.id);
  if (others.empty()) return show_login_form(app);
  session.connection = Connection::Connecting;
  // The number was raised above, before this call copies it into the command; otherwise
  // login_found would take the answer for a stale one.
  find_login(app, std::move(others), commands::FindLogin::Use::Continue);
}

void continue_with(App& app, const AccountId& account, const std::string& token) {
  reset_for_account(app);
  accounts::activate(saved(app), account);
  start_session(app, account, token);
}

// The running session goes on behind the login screen.
void open_login_screen(App& app) {
  save_place(app);
  auto& session = app.state<Session>();
  // Only with an account in the session is there something to return to, and return_to_account
  // then undoes this.
  app.state<LoginScreen>() = {.adds_account = session.account.has_value()};
  session.wanted = false;
}

void log_out_at_once(App& app) {
  wishes::LeaveCall{}(app);  // while the gateway still hears it
  send_command(app.link(), commands::LogOut{app.link().errand()});
  // A copy, since the reset empties the session's account and the steps after it still need to
  // know whose login to forget.
  const auto account = app.state<Session>().account;
  reset_for_account(app);
  // Before an account is known, typed things are filed under an empty AccountId, so that entry is
  // the one to delete then.
  forget_login(app, account.value_or(AccountId{}));
  app.state<Session>().demo ? start_session(app, {}, "demo") : go_on_without(app, account);
}

// Must run before the reset, which empties the store that has the user's name.
std::string text_of_ended_login(App& app, bool was_short) {
  if (was_short && discord::server::is_service_itself(app.state<Session>().server))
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
  const auto account = owner ? std::optional(AccountId{server, *owner}) : std::nullopt;
  // If a session has an account and the token doesn't name its owner, the two count as different
  // and everything is reset. The same account on the same server keeps what is shown.
  const bool is_another = session.account && account != session.account;
  screen = {.signed_in = std::chrono::steady_clock::now()};
  if (is_another || session.server != server) reset_for_account(app);
  // The old server was needed for the comparison above, so it is replaced only now.
  session.server = std::move(server);
  if (const auto& file = saved(app).file; !file.empty())
    accounts::save_server(file.parent_path() / "server", session.server);
  if (!session.demo) {
    if (account)
      keep_login(app, *account, token);
    else
      log::info(LOG, "login: the token doesn't say whose it is; saved once Discord does");
  }
  log::info(LOG, "login: connecting");
  start_session(app, account, std::move(token));
}

// Completes a login once the store knows the user. If the token named its owner, the login was
// kept already and only the account's details are refreshed; if not, this is the first moment at
// which it can be saved under an account.
void save_account(App& app) {
  const auto& me = app.store()->me;
  plugin_host(app).user_id = me ? std::optional(me->id) : std::nullopt;
  auto& session = app.state<Session>();
  if (!me || session.demo) return;
  const AccountId account{session.server, me->id};
  if (session.account != account) {
    if (!session.token.empty()) keep_login(app, account, session.token);
    session.account = account;
  }
  accounts::refresh(saved(app), account, *me);
}

void switch_account(App& app, const AccountId& account) {
  auto& session = app.state<Session>();
  // Behind the login screen wanted is false, so choosing the account in use goes through there and
  // isn't taken for a switch to itself.
  if (session.account == account && session.wanted) return;
  find_login(app, {account}, commands::FindLogin::Use::SwitchTo);
}

void log_out(App& app) {
  const auto account = app.state<Session>().account;
  account ? log_out_account(app, *account) : log_out_at_once(app);
}

void log_out_account(App& app, const AccountId& account) {
  leave_account(app, account, [account](App& app) {
    // The user may have switched accounts while this one's last messages were being sent.
    if (app.state<Session>().account == account) return log_out_at_once(app);
    find_login(app, {account}, commands::FindLogin::Use::LogOut);
  });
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

void reload_account(App& app) {
  // Must be a copy, not a reference: the reset empties the session's account, which is needed to
  // start again.
  const Session session = app.state<Session>();
  if (session.token.empty()) return;
  log::info(LOG, "refresh: reloading the client (Ctrl+R)");
  keep_place_for_reload(app);
  app.state<ScrollAnchors>() = {};
  reset_for_account(app, Next::SameOne);
  start_session(app, session.account, session.token);
}

void session_ended(App& app, std::string_view reason) {
  constexpr std::chrono::seconds SHORT{120};
  log::warn(LOG, "{} (login {})", reason, accounts::fingerprint(app.state<Session>().token));
  // Taken out, so that one login by hand is judged once. A session that ends after 30 seconds was
  // short; one that lasted 120 was not, nor was one that began by switching accounts, which leaves
  // this empty.
  const auto signed_in = std::exchange(app.state<LoginScreen>().signed_in, {});
  const bool was_short = signed_in && std::chrono::steady_clock::now() - *signed_in < SHORT;
  if (was_short) log::warn(LOG, "login: Discord ended a login that started moments ago");
  app.state<LoginScreen>().error = text_of_ended_login(app, was_short);
  const auto account = app.state<Session>().account;
  reset_for_account(app);
  go_on_without(app, account);
  // Still wanted means that another saved account is being sought; without one, show_login_form
  // has set it to false.
  if (app.state<Session>().wanted) keep_writing(app.ctx());  // what is typed next isn't meant for the next account
}

std::string_view why_no_login(secret_store::WhyMissing why) {
  using enum secret_store::WhyMissing;
  if (why == None) return i18n::translate("That account needs to log in again.");
  return i18n::translate(why == Locked
                             ? "The system's credential store is locked, so your saved login can't be read yet."
                             : "The system's credential store doesn't answer, so your saved login can't be read yet.");
}

// Handles the three uses of find_login. Logging out is dealt with before the session number is
// checked, because it concerns a saved account whichever session is running. For the other two, an
// answer to an earlier session is dropped.
void login_found(App& app, const events::LoginFound& login) {
  using Use = commands::FindLogin::Use;
  const auto& [asked, account, token, why] = login;
  // The login may be found under another server than the list says. If user 5 was asked for on
  // server A and the answer has user 5 on server B, the saved entry moves to B. The user must be
  // among those asked for.
  if (account && !std::ranges::count(asked.accounts, *account))
    accounts::move(saved(app), *std::ranges::find(asked.accounts, account->user, &AccountId::user), *account);
  const bool is_locked = !account && why == secret_store::WhyMissing::Locked;
  if (asked.use == Use::LogOut) {
    // A login that can't be read stays in the desktop's store, and is still valid.
    if (!account && why != secret_store::WhyMissing::None) toast_error(app, why_no_login(why));
    // The account stays in the list, so the user can log it out after unlocking the store.
    if (is_locked) return;
    // A command to log out names exactly one account, so the first is the one meant.
    const AccountId gone = account.value_or(asked.accounts.front());
    if (account) send_command(app.link(), commands::LogOutSavedAccount{gone.server, token, asked.errand});
    forget_login(app, gone);
    return accounts::forget(saved(app), gone);
  }
  if (asked.session != app.state<Session>().number) return;  // the user has gone elsewhere
  if (account) {
    log::info(LOG, "accounts: switching account");
    // Clearing the login screen would lose the reason why the last session ended, so it is taken
    // out and shown as a toast over the next account.
    const std::string error = std::exchange(app.state<LoginScreen>(), {}).error;
    continue_with(app, *account, token);
    if (asked.use == Use::Continue && !error.empty()) toast_error(app, error);
  } else if (asked.use == Use::Continue) {
    show_login_form(app);
  } else {
    toast_error(app, why_no_login(why));
    // With a locked store the saved login may still be good, so the user stays where they are
    // instead of being asked to log in again.
    if (!is_locked) open_login_screen(app);
  }
}

void login_kept(App& app, const events::LoginKept& told) {
  constexpr toolkit::Id NOTICE = toolkit::Id::of("login_not_kept");
  // The fixed id lets a later success close the notice that an earlier failure left open.
  if (told.outcome) return close_toast(app, NOTICE);
  std::string text(i18n::translate(
      "Talvern couldn't save your login in the system's credential store, so you'll have to log in again next time."));
  if (const std::string& package = told.outcome.error().missing_package; !package.empty())
    text += ' ' + i18n::translate_format("Install the package {package}, and the next login will be saved.",
                                         {{"package", package}});
  toast_until_closed(app, text, NOTICE);
}

}
