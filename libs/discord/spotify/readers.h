#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/spotify/player.h"

// Reads Spotify's answers. None of these fails: values of another type count as missing.
namespace discord::spotify {

std::optional<PlayerState> read_playback(const json::Value& answer);  // none: no track or episode

// These leave out items without an id.
std::vector<Playlist> collect_playlists(const json::Value& items);
std::vector<Device> collect_devices(const json::Value& items);

std::string_view repeat_mode(std::string_view);  // "track", "context", and "off" for anything else

// The member `key` ("name" or "id") of each artist who has it.
std::vector<std::string_view> artist_texts(const json::Value& track, std::string_view key);

}
