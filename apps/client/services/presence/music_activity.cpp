/*
 * Builds the activity for the track that Spotify reports, and decides whether a new report differs
 * enough to matter. Members that the answer lacks read as null, so optional ones need no checks of
 * their own. The start of the track is derived from the current time and the progress, and
 * same_music_state() relies on it to notice jumps.
 */
#include "services/presence/music_activity.h"

#include <algorithm>

#include <fmt/ranges.h>

#include "discord/spotify/readers.h"

namespace presence {
namespace {

using discord::spotify::artist_texts;
using json::object, json::Value;

bool is_text(const Value& value) {
  return value.kind() == json::Kind::Text;
}

Value assets_of(const Value& album) {
  Value assets = object({});
  if (is_text(album["name"])) assets.set("large_text", album["name"]);
  const auto images = album["images"].items();
  const std::string_view address = images.empty() ? "" : images.front()["url"].text();
  // Without a slash rfind() returns npos, and npos + 1 is 0, so the whole text is kept. An address
  // that ends in a slash leaves nothing, and no picture is set.
  const std::string_view picture = address.substr(address.rfind('/') + 1);
  if (!picture.empty()) assets.set("large_image", fmt::format("spotify:{}", picture));
  return assets;
}

}

std::optional<Value> music_activity(const Value& playing, discord::model::Snowflake user, uint64_t now_ms) {
  constexpr int LISTENING = 2, SYNC_AND_PLAY_FLAGS = 48;
  const Value &track = playing["item"], &type = playing["currently_playing_type"];
  const auto length = track["duration_ms"].integer();
  // An answer without a type is treated as a track.
  if (!playing["is_playing"].boolean() || (is_text(type) && type.text() != "track")) return {};
  if (!is_text(track["id"]) || !is_text(track["name"]) || !length) return {};

  // Limits the progress to the current time, because the unsigned difference would wrap. At 100000
  // with a progress of 30000 the start is 70000.
  const uint64_t start = now_ms - std::min(now_ms, playing["progress_ms"].integer().value_or(0));
  Value activity = object({{"type", LISTENING},
                           {"name", "Spotify"},
                           {"details", track["name"]},
                           {"assets", assets_of(track["album"])},
                           {"timestamps", object({{"start", start}, {"end", start + *length}})},
                           {"party", object({{"id", "spotify:" + to_string(user)}})},
                           {"sync_id", track["id"]},
                           {"flags", SYNC_AND_PLAY_FLAGS},
                           {"metadata", object({{"context_uri", playing["context"]["uri"]},
                                                {"album_id", track["album"]["id"]},
                                                {"artist_ids", artist_texts(track, "id")}})}});
  if (const auto names = artist_texts(track, "name"); !names.empty())
    activity.set("state", fmt::to_string(fmt::join(names, "; ")));
  return activity;
}

bool same_music_state(const std::optional<Value>& before, const std::optional<Value>& now) {
  constexpr uint64_t JUMP_MS = 3000;
  // Silence followed by silence is no change; silence on one side only is.
  if (!before || !now) return !before && !now;
  const auto old_start = (*before)["timestamps"]["start"].integer(), start = (*now)["timestamps"]["start"].integer();
  // The numbers are unsigned, so the smaller is taken from the larger. Starts at 70000 and 72999
  // count as the same, 70000 and 73000 as a jump.
  return (*before)["sync_id"] == (*now)["sync_id"] && old_start && start &&
         std::max(*old_start, *start) - std::min(*old_start, *start) < JUMP_MS;
}

}
