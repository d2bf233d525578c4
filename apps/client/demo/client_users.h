#pragma once

#include "backend/commands/registry.h"
#include "demo/world.h"

// The demo's answers about who else uses this client.
namespace demo {

namespace commands = backend::commands;

void announce_user(const WorldRef&, commands::RegistryAnnounce&&);
void look_up_users(const WorldRef&, commands::RegistryQuery&&);

}
