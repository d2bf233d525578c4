#include "backend/tasks/game_activities.h"

#include "base/log.h"
#include "discord/routes/applications.h"

namespace backend {
namespace {

using json::Value;

constexpr const char* LOG = "talverno::backend";

rpc::AssetTable read_table(const Value& answer, const char* from, const char* to, const std::string& prefix = "") {
  rpc::AssetTable table;
  for (const Value& row : answer.items())
    if (row[from].kind() == json::Kind::Text && row[to].kind() == json::Kind::Text)
      table[std::string(row[from].text())] = prefix + std::string(row[to].text());
  return table;
}

net::Task<std::string> find_name(TaskContext session, GameActivities& known, std::string application) {
  if (!known.names.contains(application)) {
    const auto answer = co_await send(session->api, routes::rpc_application(application));
    const bool is_named = answer && (*answer)["name"].kind() == json::Kind::Text;
    known.names[application] = is_named ? (*answer)["name"].text() : "a game";
  }
  co_return known.names[application];
}

net::Task<rpc::AssetTable> find_external_assets(TaskContext session, GameActivities& known,
                                                commands::SharedActivity game) {
  const std::vector<std::string> links = rpc::image_links(game.activity);
  std::vector<std::string> unresolved = links;
  std::erase_if(unresolved, [&](const std::string& link) { return known.external_assets.contains(link); });
  if (!unresolved.empty()) {
    // After a failure the game goes without its pictures, and its next report asks again.
    const auto answer = co_await send(session->api, routes::external_assets(game.application_id, unresolved));
    if (answer) known.external_assets.merge(read_table(*answer, "url", "external_asset_path", "mp:"));
  }
  rpc::AssetTable table;
  for (const std::string& link : links)
    if (const auto key = known.external_assets.find(link); key != known.external_assets.end()) table.insert(*key);
  co_return table;
}

net::Task<rpc::AssetTable> find_assets(TaskContext session, GameActivities& known, std::string application) {
  if (!known.assets.contains(application)) {
    const auto answer = co_await send(session->api, routes::application_assets(application));
    if (!answer) log::warn(LOG, "rpc: couldn't list application {}'s assets: {}", application, answer.error().text);
    known.assets[application] = read_table(answer.value_or(Value()), "name", "id");
  }
  co_return known.assets[application];
}

// The gateway hangs up on a message beyond 15 KiB, and the presence is also part of every IDENTIFY: one wordy game
// would keep the user offline.
void drop_oversized(std::vector<Value>& activities) {
  constexpr size_t MOST_BYTES = 8 * 1024;
  size_t left = MOST_BYTES;
  std::vector<Value> fitting;
  for (Value& activity : activities) {
    const size_t bytes = to_text(activity).size();
    if (bytes > left) {
      log::warn(LOG, "rpc: application {}'s activity dropped: {} bytes are too many", activity["application_id"].text(),
                bytes);
      continue;
    }
    left -= bytes;
    fitting.push_back(std::move(activity));
  }
  activities = std::move(fitting);
}

}

net::Task<> share_local_activities_task(TaskContext session, presence::Presence& presence, GameActivities& known,
                                        uint64_t generation, commands::SetActivities set) {
  std::vector<Value> activities;
  for (const commands::SharedActivity& game : set.activities) {
    const std::string name = co_await find_name(session, known, game.application_id);
    rpc::AssetTable images = co_await find_external_assets(session, known, game);
    if (rpc::needs_asset_list(game.activity)) images.merge(co_await find_assets(session, known, game.application_id));
    activities.push_back(rpc::normalise_activity(game.application_id, name, game.activity, images));
  }
  if (generation != known.generation || session->is_over) co_return;
  drop_oversized(activities);
  log::info(LOG, "rpc: {} game activit{} in presence", activities.size(), activities.size() == 1 ? "y" : "ies");
  presence.set_activities(std::move(activities));
}

}
