#pragma once

#include <string>

#include "discord/testing/world.h"

// The test server also stands in for Spotify's Web API, below "/v1". Everybody has one device and the same few songs.
namespace discord::testing {

struct SpotifyPlayer {
  std::optional<size_t> track;  // its place among the songs; none: no device is active
  bool is_playing = false, shuffle = false;
  std::string repeat = "off";
  uint64_t volume = 60;
  int64_t position_ms = 0, position_at_ms = 0;  // where the track stood, and when
};

SpotifyPlayer& spotify_player(World&, const Person&);
void play_on_spotify(World&, const Person&, size_t track, int64_t position_ms = 0);

void connect_spotify(World&, Person&);  // as if they had done so in the settings
void expire_spotify_token(Person&);     // until the client has it renewed

void furnish_listener(World&);  // cleo's presence gets a song that others can listen along to

}
