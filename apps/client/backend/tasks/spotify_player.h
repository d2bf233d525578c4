#pragma once

#include "backend/commands/music.h"
#include "backend/task_context.h"

// Commands for the user's own Spotify account.
namespace backend {

net::Task<> spotify_listen_along_task(TaskContext, commands::ListenAlong);
net::Task<> spotify_playlists_task(TaskContext, commands::FetchSpotifyPlaylists);
net::Task<> spotify_player_task(TaskContext, commands::SpotifyControl);

}
