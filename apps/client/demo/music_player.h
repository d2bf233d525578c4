#pragma once

#include "backend/commands/music.h"
#include "backend/commands/registry.h"
#include "demo/world.h"

namespace demo {

namespace commands = backend::commands;

void control_player(const WorldRef&, commands::SpotifyControl&&);
void fetch_playlists(const WorldRef&, commands::FetchSpotifyPlaylists&&);

// Who else uses this client.
void announce_user(const WorldRef&, commands::RegistryAnnounce&&);
void look_up_users(const WorldRef&, commands::RegistryQuery&&);

}
