#include "app/people/shared_activities.h"

#include <map>
#include <utility>

#include "app/account/session.h"
#include "app/settings/account_document.h"
#include "backend/commands/presence.h"
#include "backend/link.h"
#include "store/store.h"
#include "text/i18n.h"

namespace app {
namespace {

struct LocalActivities {
  std::map<uint64_t, commands::SharedActivity> by_connection;
  static constexpr auto lives = Lives::Program;
};

// The state that was last reported to the network thread.
struct Told {
  std::vector<commands::SharedActivity> games;
  std::optional<bool> shares_music;
  bool is_outdated = false;  // even if the games are the same
};

void share_games(App& app, bool is_shared) {
  std::vector<commands::SharedActivity> games;
  if (is_shared)
    for (const auto& [connection, game] : app.state<LocalActivities>().by_connection) games.push_back(game);
  auto& told = app.state<Told>();
  if (games == told.games && !(told.is_outdated && !games.empty())) return;
  told.games = games;
  told.is_outdated = false;
  send_command(app.link(), commands::SetActivities{std::move(games)});
}

}

void local_activity_changed(App& app, events::RpcActivity&& event) {
  auto& activities = app.state<LocalActivities>().by_connection;
  if (event.activity)
    activities[event.connection] = {std::move(event.client_id), std::move(*event.activity)};
  else
    activities.erase(event.connection);
}

std::vector<std::string> rich_presence_labels(App& app) {
  std::vector<std::string> labels;
  for (const auto& [connection, game] : app.state<LocalActivities>().by_connection) {
    const json::Value& label = game.activity[game.activity["details"].kind() == json::Kind::Text ? "details" : "state"];
    labels.push_back(label.kind() == json::Kind::Text
                         ? std::string(label.text())
                         : i18n::translate_format("application {id}", {{"id", game.application_id}}));
  }
  return labels;
}

void share_activities(App& app, toolkit::Context&) {
  const auto& session = app.state<Session>();
  // The setting's default is to share, which must not decide for an account whose settings are still loading.
  if (session.demo || session.connection != Connection::Connected || !app.store()->me) return;
  const auto settings = load_account_document(app);
  if (!settings && (!settings.error || settings.error->is_temporary())) return;
  const bool is_shared = read_bool_setting(app, "show_current_game", true);
  share_games(app, is_shared);
  if (std::exchange(app.state<Told>().shares_music, is_shared) != is_shared)
    send_command(app.link(), commands::WatchSpotify{app.store()->me->id, is_shared});
}

void share_activities_anew(App& app) {
  app.state<Told>().is_outdated = true;
  watch_spotify_anew(app);
}

void watch_spotify_anew(App& app) {
  app.state<Told>().shares_music.reset();
}

}
