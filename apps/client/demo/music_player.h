/*
 * Answers music commands through the world's events, before the functions return.
 */
#pragma once

#include "backend/commands/music.h"
#include "demo/world.h"

namespace demo {

namespace commands = backend::commands;

void control_player(const WorldRef&, commands::SpotifyControl&&);
void fetch_playlists(const WorldRef&, commands::FetchSpotifyPlaylists&&);

}
