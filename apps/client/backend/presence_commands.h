#pragma once

#include "backend/commands/presence.h"
#include "backend/commands/registry.h"
#include "backend/commands/session.h"
#include "backend/network_side.h"

// What others see of the user: the status, games and music, and the entry in the registry.
namespace backend {

void update_presence(NetworkSide&, commands::UpdatePresence&&);
void set_rpc_user(NetworkSide&, commands::SetRpcUser&&);
void set_activities(NetworkSide&, commands::SetActivities&&);
void watch_spotify(NetworkSide&, commands::WatchSpotify&&);
void announce_to_registry(NetworkSide&, commands::RegistryAnnounce&&);
void ask_registry(NetworkSide&, commands::RegistryQuery&&);

}
