#include "app/people/applications.h"

#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "backend/commands/games.h"
#include "backend/link.h"

namespace app {
namespace {

struct Applications {
  std::unordered_map<Snowflake, AppInfo> known;
  std::unordered_set<Snowflake> asked;
  std::vector<Snowflake> wanted;  // in this pass
};

void ask(App& app) {
  auto& wanted = app.state<Applications>().wanted;
  send_command(app.link(), commands::FetchGameCovers{std::exchange(wanted, {})});
}

}

const AppInfo* find_application(App& app, Snowflake id) {
  auto& applications = app.state<Applications>();
  const auto found = applications.known.find(id);
  if (found != applications.known.end()) return &found->second;
  if (applications.asked.insert(id).second) {
    if (applications.wanted.empty()) app.later(ask);
    applications.wanted.push_back(id);
  }
  return nullptr;
}

void games_loaded(App& app, const events::GameInfoLoaded& event) {
  for (const AppInfo& game : event.games) app.state<Applications>().known[game.id] = game;
}

}
