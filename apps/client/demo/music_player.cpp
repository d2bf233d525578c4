/*
 * Imitates a music player with one state kept in the world. A command changes that state, and the
 * whole of it is then sent back, so the receiver never has to work out the change itself. Requests
 * for playlists are answered from a fixed list and leave the player alone.
 */
#include "demo/music_player.h"

#include "backend/events/music.h"
#include "backend/events/requests.h"

namespace demo {
namespace {

namespace events = backend::events;
using backend::commands::SpotifyAction;

constexpr std::string_view PLAYLISTS[] = {"Deep Water", "Coral Coding", "Tide Pool Lo-fi"};

void apply(discord::spotify::PlayerState& player, const SpotifyAction& action) {
  switch (action.kind) {
  case SpotifyAction::Play:
    player.is_playing = true;
    break;
  case SpotifyAction::Pause:
    player.is_playing = false;
    break;
  case SpotifyAction::Next:
  case SpotifyAction::Previous:
  // There is no queue: changing the track or the context only goes back to the start.
  case SpotifyAction::PlayContext:
    player.progress_ms = 0;
    break;
  case SpotifyAction::Seek:
    player.progress_ms = action.number;
    break;
  case SpotifyAction::Shuffle:
    player.shuffle = action.number != 0;
    break;
  case SpotifyAction::Repeat:
    player.repeat = action.text;
    break;
  case SpotifyAction::Volume:
    // The number has to be within 0 to 255 to fit the field.
    player.volume = uint8_t(action.number);
    break;
  // These change nothing, but control_player still sends the state after a transfer or refresh,
  // which is all a refresh needs.
  case SpotifyAction::Transfer:
  case SpotifyAction::Refresh:
  case SpotifyAction::Playlists:
    break;
  }
}

}

void control_player(const WorldRef& world, commands::SpotifyControl&& command) {
  if (command.action.kind == SpotifyAction::Playlists) {
    std::vector<discord::spotify::Playlist> playlists;
    for (const std::string_view name : PLAYLISTS)
      playlists.push_back({.name = std::string(name), .uri = fmt::format("spotify:playlist:{}", name)});
    // Returns here, so a request for playlists sends no player state.
    return world->events.send(events::SpotifyPlaylists{std::move(playlists)});
  }
  apply(world->player, command.action);
  world->events.send(events::SpotifyState{events::Player{world->player, {}}});
}

void fetch_playlists(const WorldRef& world, commands::FetchSpotifyPlaylists&& fetch) {
  using json::list;
  // The key goes back with the result to tell requests apart. Each entry is a pair of name and
  // address.
  world->events.send(events::RequestDone{std::move(fetch.key),
                                         list({list({PLAYLISTS[0], "https://open.spotify.com/playlist/demo1"}),
                                               list({PLAYLISTS[1], "https://open.spotify.com/playlist/demo2"})})});
}

}
