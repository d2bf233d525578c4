#include "backend/sessions.h"

#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "backend/gateway_session.h"
#include "backend/read_account.h"
#include "base/log.h"
#include "discord/api/server.h"
#include "discord/api/users.h"
#include "local/account_snapshot.h"
#include "local/accounts.h"
#include "net/strangers.h"
#include "platform/process_memory.h"
#include "platform/secret_store.h"

namespace backend {
namespace {

using discord::http::ApiClient, discord::http::ApiResult;
using discord::model::AccountId, discord::model::CaptchaAnswer, discord::model::CaptchaChallenge;
using secret_store::Ask, secret_store::WhyMissing;

constexpr const char* LOG = "talverno::backend";

TaskContext make_session(std::shared_ptr<AccountState> account, EventSender events,
                         std::shared_ptr<bool> connected = std::make_shared<bool>()) {
  const ApiClient api = account->api;
  return std::make_shared<SessionState>(SessionState{
      .account = std::move(account), .api = api, .events = std::move(events), .is_connected = std::move(connected)});
}

// A login that doesn't say whose it is gets a state of its own, which no later session finds.
std::shared_ptr<AccountState> account_of(NetworkSide& side, const commands::StartSession& start) {
  auto account = std::make_shared<AccountState>();
  if (!start.account) return account;
  return side.accounts.try_emplace({account->api.server(), start.account->user}, account).first->second;
}

void end_session(NetworkSide& side, Errand until_heard = {}) {
  side.session->is_over = true;
  *side.session->is_connected = false;
  side.session->gateway.end(std::move(until_heard));
  side.presence.detach();
  side.announcement = {};
  side.spotify_watch = {};
  *side.rpc_user = {};
  side.voice = {.settings = side.voice.settings};
}

using SnapshotQueue = net::Queue<events::Snapshot>;

net::Task<> load_snapshot(SnapshotQueue loaded, AccountId account) {
  events::Snapshot snapshot;
  co_await net::run_blocking([&] {
    snapshot = read_snapshot(account_snapshot::load(account).value_or(""));
    process_memory::collect_thread_heap();
  });
  loaded.push(std::move(snapshot));
}

SnapshotQueue begin_snapshot(const AccountId& account) {
  SnapshotQueue loaded;
  net::spawn(load_snapshot(loaded, account));
  return loaded;
}

// Shows the account as it was in the last run, until the service answers.
net::Task<> show_snapshot(TaskContext session, SnapshotQueue loaded) {
  session->events.send(co_await loaded.pop());
}

// The desktop may first ask for a password, unless it is known to be locked. A user who doesn't give it, or has no
// keyring running yet, may do so later.
net::Task<> run_saved_session(TaskContext session, presence::Presence& presence, AccountId account,
                              std::optional<WhyMissing> told) {
  constexpr std::chrono::seconds BETWEEN_LOOKS{2};
  Result<std::string, WhyMissing> token;
  SnapshotQueue snapshot;
  Ask ask = told ? Ask::Nobody : Ask::User;
  while (true) {
    snapshot = begin_snapshot(account);  // is read meanwhile
    co_await net::run_blocking([&] { token = accounts::login(account, std::exchange(ask, Ask::Access)); });
    if (session->is_over) co_return;
    if (token || token.error() != told) session->events.send(events::SavedLogin{token});
    if (token) break;
    told = token.error();
    if (told == WhyMissing::None) co_return;
    co_await net::sleep(BETWEEN_LOOKS);
  }
  log::info(LOG, "login: connecting with the saved login {}", accounts::fingerprint(*token));
  session->api.set_token(*token);
  net::spawn(show_snapshot(session, snapshot));
  co_await run_gateway_session(session, presence, std::move(*token));
}

net::Task<> find_login_task(EventSender events, commands::FindLogin asked) {
  events::LoginFound found;
  const auto look = [&](const AccountId& account) {
    auto token = accounts::login(account);
    if (!token) {
      found.why = std::max(found.why, token.error());
      return false;
    }
    found.account = account;
    found.token = std::move(*token);
    return true;
  };
  co_await net::run_blocking([&] {
    if (std::ranges::any_of(asked.accounts, look) || found.why == WhyMissing::Locked) return;
    for (const AccountId& account : asked.accounts)
      for (const std::string& server : accounts::servers_with_login(account.user))
        if (const AccountId other{server, account.user}; !std::ranges::count(asked.listed, other) && look(other))
          return;
  });
  found.asked = std::move(asked);
  events.send(std::move(found));
}

void report_logout(const std::optional<ApiResult<void>>& answer) {
  if (!answer)
    return log::warn(LOG, "logout: no answer from Discord; the session stays listed under Devices until it is logged "
                          "out there");
  if (*answer) return log::info(LOG, "logout: the session was ended at Discord");
  if (answer->error().status == 401) return log::info(LOG, "logout: Discord had already ended this login");
  log::warn(LOG,
            "logout: Discord didn't end the session ({}); it stays listed under Devices until it is logged out there",
            answer->error().text);
}

// One captcha at a time. It is given up if nobody takes the event, or if its account is left.
net::Task<std::optional<CaptchaAnswer>> ask_for_captcha(net::Turn turn, EventSender events,
                                                        CaptchaChallenge challenge) {
  const auto place = co_await turn.take();
  net::Queue<std::optional<CaptchaAnswer>> answers;
  std::shared_ptr<void> giving_up(nullptr, [answers](void*) mutable { answers.push({}); });
  events.send(events::CaptchaWanted{
      std::move(challenge),
      [answers, giving_up = std::move(giving_up)](CaptchaAnswer answer) mutable { answers.push(std::move(answer)); }});
  co_return co_await answers.pop();
}

net::Task<> log_out_task(ApiClient api, Errand errand) {
  constexpr std::chrono::seconds LONGEST{8}, SHORT{2};  // shorter than a quit waits before it asks
  auto answer = co_await net::within(SHORT, discord::http::logout(api));
  errand.reset();
  if (!answer) answer = co_await net::within(LONGEST - SHORT, discord::http::logout(api));
  report_logout(answer);
  api.set_token({});  // requests that still use it end, too
}

}

NetworkSide::NetworkSide(EventSender events)
    : events(std::move(events)), session(make_session(std::make_shared<AccountState>(), this->events)) {
  net::refuse_other_users();
}

void start_session(NetworkSide& side, commands::StartSession&& start) {
  end_session(side);
  // Only now: a login must never reach another server than the one that gave it.
  if (!start.server.empty() && !discord::server::set_base_url(start.server)) {
    log::warn(LOG, "session: {} is no address for a login", start.server);
    side.session = make_session(std::make_shared<AccountState>(), side.events.for_session(start.session),
                                side.session->is_connected);
    return side.session->events.send(events::SavedLogin{std::unexpected(WhyMissing::None)});
  }
  side.session =
      make_session(account_of(side, start), side.events.for_session(start.session), side.session->is_connected);
  if (!start.token.empty()) side.session->api.set_token(start.token);
  side.session->api.on_refused([securing = side.session->account->securing, events = side.session->events] {
    net::spawn(tell_refusal(securing, events, events::Unauthorized{}));
  });
  side.session->api.on_captcha([turn = net::Turn(), events = side.session->events](CaptchaChallenge challenge) {
    return ask_for_captcha(turn, events, std::move(challenge));
  });
  side.session->api.on_answer([gateway = side.session->gateway]() mutable { gateway.try_now(); });
  if (start.account && start.token.empty())
    return net::spawn(run_saved_session(side.session, side.presence, *start.account,
                                        start.may_ask ? std::nullopt : std::optional(WhyMissing::Locked)));
  if (start.account) net::spawn(show_snapshot(side.session, begin_snapshot(*start.account)));
  net::spawn(run_gateway_session(side.session, side.presence, std::move(start.token)));
}

void keep_login(NetworkSide& side, commands::KeepLogin&& login) {
  accounts::keep_login(login.account, login.token,
                       [events = side.events](const auto& outcome) { events.send(events::LoginKept{outcome}); });
}

void find_login(NetworkSide& side, commands::FindLogin&& asked) {
  net::spawn(find_login_task(side.events, std::move(asked)));
}

void set_token(NetworkSide& side, commands::SetToken&& replaced) {
  side.session->api.set_token(replaced.token);
  side.session->gateway.set_token(std::move(replaced.token));
}

void connect_now(NetworkSide& side, commands::ConnectNow&&) {
  side.session->gateway.try_now();
}

void log_out(NetworkSide& side, commands::LogOut&& log_out) {
  end_session(side);
  const TaskContext ended = side.session;
  std::erase_if(side.accounts, [&](const auto& entry) { return entry.second == ended->account; });
  side.session = make_session(std::make_shared<AccountState>(), ended->events, ended->is_connected);
  net::spawn(log_out_task(ended->api, std::move(log_out.errand)));
}

void go_offline(NetworkSide& side, commands::GoOffline&& leaving) {
  end_session(side, std::move(leaving.errand));
}

void log_out_saved_account(NetworkSide& side, commands::LogOutSavedAccount&& log_out) {
  const auto server = discord::server::normalised(log_out.server);
  if (!server) return;
  const auto user = accounts::owner(log_out.token);
  if (const auto left = side.accounts.extract({*server, user.value_or(Snowflake{})})) left.mapped()->api.set_token({});
  net::spawn(log_out_task(ApiClient(std::move(log_out.token), *server), std::move(log_out.errand)));
}

}
