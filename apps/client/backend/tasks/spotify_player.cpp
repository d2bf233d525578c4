#include "backend/tasks/spotify_player.h"

#include "backend/events/music.h"
#include "backend/events/requests.h"
#include "text/i18n.h"

namespace backend {
namespace {

namespace spotify = discord::spotify;

json::Value public_playlist_pairs(const std::vector<spotify::Playlist>& playlists) {
  json::Value pairs = json::list();
  for (const spotify::Playlist& playlist : playlists)
    if (playlist.is_public) pairs.push(json::list({playlist.name, playlist.link}));
  return pairs;
}

}

net::Task<> spotify_listen_along_task(TaskContext session, commands::ListenAlong along) {
  const auto played = co_await spotify::listen_along(session->spotify, along.track, along.position_ms);
  if (!played)
    session->events.send(events::ErrorToast{i18n::translate_format("Listen Along: {e}", {{"e", played.error().text}})});
}

net::Task<> spotify_playlists_task(TaskContext session, commands::FetchSpotifyPlaylists fetch) {
  const auto playlists = co_await spotify::profile_playlists(session->spotify);
  if (!playlists)
    co_return session->events.send(events::RequestDone{fetch.key, discord::http::failed(playlists.error().text)});
  session->events.send(events::RequestDone{fetch.key, public_playlist_pairs(*playlists)});
}

net::Task<> spotify_player_task(TaskContext session, commands::SpotifyControl command) {
  constexpr std::chrono::milliseconds UNTIL_APPLIED{400};  // Spotify answers before the device has obeyed
  if (command.action.kind == spotify::Action::Playlists)
    co_return session->events.send(events::SpotifyPlaylists{co_await spotify::own_playlists(session->spotify)});
  if (command.action.kind != spotify::Action::Refresh) {
    const auto done = co_await spotify::control(session->spotify, command.action);
    if (!done) co_return session->events.send(events::SpotifyFailed{done.error().text});
    co_await net::sleep(UNTIL_APPLIED);
  }
  session->events.send(events::SpotifyState{co_await spotify::player_state(session->spotify)});
}

}
