#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/spotify/player.h"

// Spotify's answers as records. None of these fails: what is of another kind counts as absent.
namespace discord::spotify {

std::optional<PlayerState> read_playback(const json::Value& answer);  // none: no track or episode

// Without the items that lack an id.
std::vector<Playlist> collect_playlists(const json::Value& items);
std::vector<Device> collect_devices(const json::Value& items);

std::string_view repeat_mode(std::string_view);  // "track", "context", and "off" for anything else

// That member of each artist who has it: "name", "id".
std::vector<std::string_view> artist_texts(const json::Value& track, std::string_view key);

}
