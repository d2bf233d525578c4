#include "demo/music_player.h"

#include "backend/events/local.h"
#include "backend/events/music.h"
#include "backend/events/requests.h"

namespace demo {
namespace {

namespace events = backend::events;
using backend::commands::SpotifyAction;
using namespace std::chrono_literals;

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
    player.volume = uint8_t(action.number);
    break;
  case SpotifyAction::Transfer:
  case SpotifyAction::Refresh:
  case SpotifyAction::Playlists:
    break;
  }
}

uint64_t seconds_ago(std::chrono::seconds age) {
  return uint64_t(now_ms() / 1000 - age.count());
}

events::RegistryUser user_of_this_client(Snowflake user, std::chrono::seconds since, std::chrono::seconds seen) {
  return {user, true, seconds_ago(since), seconds_ago(seen)};
}

events::RegistryUser my_record(const World& world, Snowflake user) {
  constexpr std::chrono::days SINCE(122);
  return world.is_announced ? user_of_this_client(user, SINCE, 0s) : events::RegistryUser{.user = user};
}

}

void control_player(const WorldRef& world, commands::SpotifyControl&& command) {
  if (command.action.kind == SpotifyAction::Playlists) {
    std::vector<discord::spotify::Playlist> playlists;
    for (const std::string_view name : PLAYLISTS)
      playlists.push_back({.name = std::string(name), .uri = fmt::format("spotify:playlist:{}", name)});
    return world->events.send(events::SpotifyPlaylists{std::move(playlists)});
  }
  apply(world->player, command.action);
  world->events.send(events::SpotifyState{events::Player{world->player, {}}});
}

void fetch_playlists(const WorldRef& world, commands::FetchSpotifyPlaylists&&) {
  using json::list;
  world->events.send(events::RequestDone{"spotify:playlists",
                                         list({list({PLAYLISTS[0], "https://open.spotify.com/playlist/demo1"}),
                                               list({PLAYLISTS[1], "https://open.spotify.com/playlist/demo2"})})});
}

void announce_user(const WorldRef& world, commands::RegistryAnnounce&& announced) {
  world->is_announced = announced.share;
  world->events.send(events::RegistryUsers{{my_record(*world, announced.user)}, seconds_ago(0s)});
}

void look_up_users(const WorldRef& world, commands::RegistryQuery&& asked) {
  events::RegistryUsers answer{{}, seconds_ago(0s)};
  for (const Snowflake user : asked.users) {
    if (user == ME)
      answer.users.push_back(my_record(*world, user));
    else if (user == PEBBLE)
      answer.users.push_back(user_of_this_client(user, std::chrono::days(365), std::chrono::days(3)));
    else
      answer.users.push_back({.user = user});
  }
  world->events.send(std::move(answer));
}

}
