/*
 * Turns the service's answer about recent activities into RecentActivity entries. The answer is
 * taken as one JSON value, then each record under "entries" goes through read_entry, which gives
 * nothing for kinds other than games and listening sessions, so those drop out. The traits stay in
 * the entry as JSON, and find_trait searches them when asked.
 */
#include "discord/model/recent_activity.h"

#include <fmt/format.h>

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::Value;

// Without an id there is no page, so the result is empty. Kind "track" with id "abc" gives the
// site's address followed by /track/abc.
std::string music_page(std::string_view kind, const Value& id) {
  constexpr std::string_view OPEN = "https://open.spotify.com";
  return id.text().empty() ? "" : fmt::format("{}/{}/{}", OPEN, kind, id.text());
}

std::optional<RecentActivity> read_entry(const Value& record) {
  const Value& extra = record["extra"];
  const std::string_view kind = extra["type"].text();
  RecentActivity entry{.id = id_from(record["id"].text()), .traits = record["traits"]};
  if (kind == "played_game_extra") {
    entry.game = id_from(extra["application_id"].text());
    entry.title = extra["game_name"].text();
    return entry;
  }
  if (kind != "listened_session_extra") return {};
  entry.is_music = true;
  const auto sessions = extra["entries"].items();
  // A session without entries still counts as music, just without title, picture or pages.
  if (sessions.empty()) return entry;
  const Value& media = sessions[0]["media"];
  entry.title = media["title"].text();
  entry.picture = media["image_url"].text();
  entry.track = music_page("track", media["external_id"]);
  entry.album = music_page("album", media["external_parent_id"]);
  if (const auto artists = media["artists"].items(); !artists.empty()) {
    entry.artist = artists[0]["name"].text();
    entry.artist_page = music_page("artist", artists[0]["external_id"]);
  }
  return entry;
}

}

// The result points into the entry's own traits, so it must not outlive the entry.
const Value* find_trait(const RecentActivity& entry, ActivityTrait wanted) {
  for (const Value& trait : entry.traits.items())
    if (taken<uint64_t>(trait["type"]) == uint64_t(wanted)) return &trait;
  return nullptr;
}

bool read(json::Reader& reader, RecentActivities& recent) {
  const Value answer = reader.value();
  for (const Value& record : answer["entries"].items())
    if (auto entry = read_entry(record)) recent.entries.push_back(std::move(*entry));
  return !reader.failed();
}

}
