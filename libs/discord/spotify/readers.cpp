/*
 * Turns the JSON that Spotify answers with into the client's own playback, playlist and device
 * records. The readers for a single playlist or device give nothing when a field they can't do
 * without is missing, and a shared loop gathers what they do give, in the order of the input.
 * Optional fields fall back to defaults instead of failing.
 */
#include "discord/spotify/readers.h"

#include <algorithm>

#include <fmt/ranges.h>

namespace discord::spotify {
namespace {

using json::Value;

std::optional<std::string> text_of(const Value& value) {
  return value.kind() == json::Kind::Text ? std::optional<std::string>(value.text()) : std::nullopt;
}

// The largest picture is the first.
std::optional<std::string> smallest_picture(const Value& record) {
  // The list may be missing or empty, and back() on an empty list is undefined, hence the check
  // before it.
  const auto images = record["images"].items();
  return images.empty() ? std::nullopt : text_of(images.back()["url"]);
}

std::optional<Playlist> read_playlist(const Value& item) {
  const auto name = text_of(item["name"]), id = text_of(item["id"]);
  // Both are needed: the name is shown, and the id completes the fallback address and link below.
  if (!name || !id) return {};
  // Anything but an explicit false counts as public, so null or a missing "public" gives true.
  return Playlist{.name = *name,
                  .uri = text_of(item["uri"]).value_or("spotify:playlist:" + *id),
                  .link =
                      text_of(item["external_urls"]["spotify"]).value_or("https://open.spotify.com/playlist/" + *id),
                  .picture = smallest_picture(item),
                  .is_public = item["public"] != Value(false)};
}

std::optional<Device> read_device(const Value& item) {
  const auto id = text_of(item["id"]);
  // An empty text still counts as an id; only a missing one or one of another kind drops the
  // device.
  if (!id) return {};
  return Device{*id, std::string(item["name"].text()), std::string(item["type"].text()), item["is_active"].boolean()};
}

template <class Record> std::vector<Record> collect(const Value& items, std::optional<Record> (*read)(const Value&)) {
  std::vector<Record> records;
  for (const Value& item : items.items())
    if (auto record = read(item)) records.push_back(std::move(*record));
  return records;
}

}

std::optional<PlayerState> read_playback(const Value& answer) {
  const Value &item = answer["item"], &device = answer["device"];
  const auto title = text_of(item["name"]);
  if (!title) return {};
  // A "show" marks an episode, which takes the show's name for the artists and has its pictures on
  // the item itself. A track has them on its album.
  const bool is_episode = item.has("show");
  const auto volume = device["volume_percent"].integer();
  // The volume is capped before it is narrowed to eight bits: 256 becomes 100, where the bare cast
  // would give 0. A null volume gives 0 and can_set_volume false, while a missing
  // "supports_volume" doesn't forbid setting it.
  return PlayerState{
      .title = *title,
      .artists = is_episode ? std::string(item["show"]["name"].text())
                            : fmt::to_string(fmt::join(artist_texts(item, "name"), ", ")),
      .repeat = std::string(repeat_mode(answer["repeat_state"].text())),
      .picture = smallest_picture(is_episode ? item : item["album"]),
      .device = text_of(device["name"]),
      .link = text_of(item["external_urls"]["spotify"]),
      .progress_ms = answer["progress_ms"].integer().value_or(0),
      .duration_ms = item["duration_ms"].integer().value_or(0),
      .can_set_volume = volume && device["supports_volume"] != Value(false),
      .volume = uint8_t(std::min<uint64_t>(volume.value_or(0), 100)),
      .is_playing = answer["is_playing"].boolean(),
      .shuffle = answer["shuffle_state"].boolean(),
  };
}

std::vector<Playlist> collect_playlists(const Value& items) {
  return collect(items, read_playlist);
}

std::vector<Device> collect_devices(const Value& items) {
  return collect(items, read_device);
}

std::string_view repeat_mode(std::string_view mode) {
  return mode == "track" || mode == "context" ? mode : "off";
}

// The result holds views, not copies, so the track must outlive it.
std::vector<std::string_view> artist_texts(const Value& track, std::string_view key) {
  std::vector<std::string_view> texts;
  for (const Value& artist : track["artists"].items())
    if (artist[key].kind() == json::Kind::Text) texts.push_back(artist[key].text());
  return texts;
}

}
