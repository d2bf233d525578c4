#include "app/events/session_events.h"

#include <algorithm>

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/changes.h"
#include "app/memory_trims.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/process_clock.h"
#include "app/remembered_place.h"
#include "app/settings/account_document.h"
#include "app/settings/user_settings.h"
#include "app/toasts.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/api/service_clock.h"
#include "discord/settings_proto/settings.h"
#include "local/accounts.h"
#include "media/net_images/bytes_cache.h"
#include "store/apply_ready.h"
#include "store/messages.h"
#include "text/format/service_labels.h"
#include "text/i18n.h"
#include "toolkit/groups.h"

namespace app {
namespace {

namespace gateway = discord::gateway;

constexpr const char* LOG = "talverno::app";

struct Reported {
  App& app;
  Session& session = app.state<Session>();

  void operator()(const gateway::Connecting&) const {
    account_asked_for(app);
    if (session.connection != Connection::Connected) become(Connection::Connecting, session.trouble);
  }
  void operator()(const gateway::Connected&) const {
    log::info(LOG, "gateway: connected");
    if (const auto channel = place(app).channel) store::clear_load_error(app.store(), *channel);
    gateway_returned(app);
    net_images::forget_failures();
    become(Connection::Connected);
  }
  void operator()(const gateway::Disconnected& disconnected) const {
    log::warn(LOG, "gateway: disconnected: {}", disconnected.reason);
    may_have_missed(app);
    become(Connection::Disconnected, format::cause(disconnected.reason));
  }
  void operator()(const gateway::Fatal& fatal) const {
    log::error(LOG, "gateway: fatal: {}", fatal.text);
    become(Connection::Failed, fatal.text);
  }
  void operator()(const gateway::Rejected&) const { session_ended(app, "gateway: Discord rejected the session"); }
  void operator()(const gateway::TokenReplaced& replaced) const {
    log::info(LOG, "accounts: login {} replaced by {}", accounts::fingerprint(session.token),
              accounts::fingerprint(replaced.token));
    auto account = session.account;
    if (const auto owner = accounts::owner(replaced.token); !account && owner) account = {session.server, *owner};
    if (account && !session.demo) {
      send_command(app.link(), commands::KeepLogin{*account, replaced.token});
      log::info(LOG, "accounts: Discord replaced the login token; the new one is saved");
      accounts::activate(app.state<accounts::Saved>(), *account);
    }
    session.token = replaced.token;
    send_command(app.link(), commands::SetToken{replaced.token});
  }
  void operator()(const gateway::PresenceRefused&) const {
    status_refused(app);
    toast_error(app,
                "Discord can't read your custom status or activity. Others don't see it until you set another status.");
  }
  void operator()(const gateway::Dispatch&) const {}

  void become(Connection connection, std::string trouble = {}) const {
    tell(connection);
    session.connection = connection;
    session.trouble = std::move(trouble);
  }

  // A lost connection is announced once, however often the client tries to reconnect, and so is its return.
  void tell(Connection connection) const {
    const bool is_lost = connection == Connection::Disconnected, has_failed = connection == Connection::Failed;
    if (!has_failed && (connection == Connection::Connecting || is_lost == session.loss_is_told)) return;
    session.loss_is_told = is_lost;
    toolkit::speak(app.ctx(), i18n::translate(name_of(connection)));
  }
};

}

void connection_changed(App& app, const gateway::Report& report) {
  std::visit(Reported{app}, report);
}

void login_refused(App& app, const events::Unauthorized&) {
  send_command(app.link(), commands::LogOut{});
  session_ended(app, "http: Discord refused the session's login");
}

void saved_login_read(App& app, const events::SavedLogin& login) {
  auto& session = app.state<Session>();
  auto& screen = app.state<LoginScreen>();
  if (!login.token) {
    session.wanted = session.awaits_snapshot = false;
    session.account.reset();
    session.connection = Connection::None;
    screen.error = login.token.error() == secret_store::WhyMissing::None ? "" : why_no_login(login.token.error());
    return;
  }
  session.token = *login.token;
  if (std::exchange(session.wanted, true)) return;
  session.account = app.state<accounts::Saved>().active;
  session.connection = Connection::Connecting;
  screen = {};
}

void login_replaced(App& app, const events::LoginReplaced& login) {
  if (app.state<Session>().account == login.account) return login_with_token(app, login.token, login.account.server);
  const bool has_logged_out =
      !std::ranges::count(app.state<accounts::Saved>().list, login.account, &accounts::Account::id);
  if (!has_logged_out) send_command(app.link(), commands::KeepLogin{login.account, login.token});
}

void snapshot_read(App& app, events::Snapshot&& snapshot) {
  using namespace std::chrono;
  auto& session = app.state<Session>();
  session.awaits_snapshot = false;
  recall_account_document(app);
  if (!snapshot.account || app.store()->me || !session.wanted) return;
  const auto start = steady_clock::now();
  const auto kept = store::AsOf::before_everything();
  if (snapshot.settings) apply_user_settings(app, std::move(*snapshot.settings), false, kept);
  store::take_ready(app.store(), *snapshot.account, kept);
  save_account(app);
  log::info(
      LOG,
      "cache: showing {} servers and {} channels from the last session ({} ms; {} ms after start) while connecting",
      app.store()->guilds.size(), app.store()->channels.size(),
      floor<milliseconds>(steady_clock::now() - start).count(), millis_since_start());
  trim_memory_after(app, milliseconds(500));
  if (!place(app).channel) open_first_place(app);
  if (!snapshot.messages.empty())
    store::show_cached_messages(app.store(), snapshot.messages.front().channel_id, snapshot.messages);
}

void custom_status_expired(App& app, const events::CustomStatusExpired&) {
  log::info(LOG, "status: its time is over; clearing it");
  // Another device may have set a new one, which isn't known here yet.
  const auto clear = [](const auto& settings) {
    return discord::settings_proto::without_ended_status(settings, discord::http::service_now_ms());
  };
  change_user_settings(app, clear, "Couldn't save your status: {e}");
}

}
