#include "app/account/session.h"

#include "app/desktop/leaving.h"
#include "app/desktop/window.h"
#include "app/mailbox.h"
#include "app/toasts.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/log.h"
#include "local/accounts.h"
#include "platform/new_process.h"
#include "text/i18n.h"

namespace app {
namespace {

constexpr uint64_t FIRST_SESSION = 1;

}

const char* name_of(Connection connection) {
  switch (connection) {
  case Connection::Connecting:
    return "Connecting…";
  case Connection::Connected:
    return "Connected";
  case Connection::Disconnected:
    return "Reconnecting…";
  case Connection::Failed:
    return "Connection failed";
  case Connection::None:
    break;
  }
  return "Offline";
}

void start_session(App& app, std::optional<AccountId> account, std::string token) {
  auto& session = app.state<Session>();
  if (account) session.server = account->server;
  session = {.account = account,
             .token = token,
             .server = session.server,
             .number = session.number + 1,
             .wanted = true,
             .demo = session.demo,
             .connection = Connection::Connecting,
             .awaits_snapshot = account.has_value()};
  send_command(app.link(),
               commands::StartSession{std::move(account), std::move(token), session.number, session.server});
}

void connect_saved_login(backend::Link& link, const accounts::Saved& saved) {
  if (const auto& account = saved.active)
    send_command(link, backend::commands::StartSession{account, {}, FIRST_SESSION, account->server, false});
}

void ask_for_saved_login(App& app) {
  const auto& session = app.state<Session>();
  if (session.wanted && session.token.empty() && session.account) start_session(app, session.account, {});
}

void adopt_saved_login(App& app, accounts::Saved saved, std::string server) {
  auto& session = app.state<Session>();
  session.server = saved.active ? saved.active->server : std::move(server);
  if (saved.active) {
    session.account = saved.active;
    session.number = FIRST_SESSION;
    session.wanted = session.awaits_snapshot = true;
    session.connection = Connection::Connecting;
  }
  app.state<accounts::Saved>() = std::move(saved);
}

void connect_demo(backend::Link& link) {
  send_command(link, backend::commands::StartSession{{}, "demo", FIRST_SESSION});
}

void adopt_demo(App& app) {
  app.state<Session>() = {.token = "demo",
                          .number = FIRST_SESSION,
                          .wanted = true,
                          .demo = true,
                          .connection = Connection::Connecting,
                          .awaits_snapshot = true};
}

void restart(App& app) {
  leave(app, [](App& app) {
    run_in_thread(app, "restart", [](const Mailbox& mail) {
      mail([started = platform::start_again()](App& app) {
        if (started) {
          log::info("talverno::app", "tray: restarting");
          return quit_at_once(app);
        }
        log::warn("talverno::app", "tray: couldn't restart: {}", started.error().text);
        toast_error(app, i18n::translate_format("Couldn't restart TalVerno: {e}", {{"e", started.error().text}}));
      });
    });
  });
}

}
