#pragma once

#include "backend/commands/presence.h"
#include "backend/commands/registry.h"
#include "backend/network_side.h"

// What others see of the user: the status, and the entry in the registry.
namespace backend {

void set_status(NetworkSide&, commands::SetStatus&&);
void update_presence(NetworkSide&, commands::UpdatePresence&&);
void announce_to_registry(NetworkSide&, commands::RegistryAnnounce&&);
void ask_registry(NetworkSide&, commands::RegistryQuery&&);

}
