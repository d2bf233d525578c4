#include "backend/tasks/games.h"

#include <algorithm>

#include "backend/events/games.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/routes/applications.h"

namespace backend {
namespace {

using discord::model::AppInfo;

constexpr const char* LOG = "talverno::backend";

// Entries that can't be read are left out; anything but a list has none.
template <class T> std::vector<T> read_entries(std::string_view answer, bool (*read_entry)(json::Reader&, T&)) {
  std::vector<T> entries;
  json::Reader reader = json::lenient(answer);
  if (reader.next() != json::Kind::List) return entries;
  for (json::Items item(reader); item.next();) {
    json::Reader ahead = reader;
    if (T entry; read_entry(ahead, entry)) entries.push_back(std::move(entry));
  }
  return entries;
}

void add_covers(std::vector<AppInfo>& games, std::vector<AppInfo> covers) {
  for (AppInfo& cover : covers) {
    const auto game = std::ranges::find(games, cover.id, &AppInfo::id);
    if (game != games.end())
      game->game_cover = std::move(cover.game_cover);
    else
      games.push_back(std::move(cover));
  }
}

}

net::Task<> load_game_info_task(TaskContext session, commands::FetchGameCovers fetch) {
  constexpr size_t AT_ONCE = 20;
  const std::vector<Snowflake>& all = fetch.applications;
  for (size_t at = 0; at < all.size(); at += AT_ONCE) {
    const std::vector<Snowflake> ids(all.begin() + at, all.begin() + std::min(at + AT_ONCE, all.size()));
    std::vector<AppInfo> games;
    const auto applications = co_await send_for_text(session->api, routes::public_applications(ids));
    if (applications)
      games = read_entries<AppInfo>(*applications, json::read<AppInfo>);
    else
      log::warn(LOG, "game info: {}", applications.error().text);
    const auto covers = co_await send_for_text(session->api, routes::games(ids));
    if (covers)
      add_covers(games, read_entries<AppInfo>(*covers, discord::model::read_game_entry));
    else
      log::debug(LOG, "game covers: {}", covers.error().text);
    if (!games.empty()) session->events.send(events::GameInfoLoaded{std::move(games)});
  }
}

}
