#include "app/session.h"

#include "app/theme.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/log.h"
#include "store/custom_status.h"
#include "store/guild_order.h"

namespace app {
namespace {

namespace gateway = discord::gateway;

struct Reported {
  Session& session;

  void operator()(const gateway::Connecting&) const {
    if (session.connection != Connection::Connected) become(Connection::Connecting);
  }
  void operator()(const gateway::Connected&) const {
    log::info("talverno::app", "gateway: connected");
    become(Connection::Connected);
  }
  void operator()(const gateway::Disconnected& disconnected) const {
    log::warn("talverno::app", "gateway: disconnected: {}", disconnected.reason);
    become(Connection::Disconnected, disconnected.reason);
  }
  void operator()(const gateway::Fatal& fatal) const {
    log::error("talverno::app", "gateway: fatal: {}", fatal.text);
    become(Connection::Failed, fatal.text);
  }
  void operator()(const auto&) const {}

  void become(Connection connection, std::string trouble = {}) const {
    session.connection = connection;
    session.trouble = std::move(trouble);
  }
};

}

void start_session(App& app, std::optional<Snowflake> account, std::string token) {
  auto& session = app.state<Session>();
  session = {.account = account,
             .token = token,
             .number = session.number + 1,
             .wanted = true,
             .demo = session.demo,
             .connection = Connection::Connecting};
  send_command(app.link(), commands::StartSession{account, std::move(token), session.number});
}

void connection_changed(App& app, const gateway::Report& report) {
  std::visit(Reported{app.state<Session>()}, report);
}

void user_settings(App& app, events::UserSettings&& event) {
  auto& settings = event.settings;
  log::info("talverno::app", "settings: {} folders, status {}", settings.guild_folders.size(), settings.status);
  app.state<AccountSettings>().fields = std::move(settings.fields);
  app.state<AccountTheme>().chosen = std::move(settings.theme);
  apply_theme(app);
  store::set_own_status(app.store(), std::move(settings.status), std::move(settings.custom_status));
  store::set_guild_folders(app.store(), std::move(settings.guild_folders));
  store::set_favourites(app.store(), settings.favourites_shown.value_or(!settings.favourites.empty()),
                        std::move(settings.favourites));
}

}
