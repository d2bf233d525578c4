#pragma once

#include <optional>
#include <string>
#include <vector>

#include "backend/link.h"
#include "discord/model/snowflake.h"
#include "net/task.h"

// An optional server that knows who uses this client, by keys from which no account can be read. Off unless
// TALVERNO_REGISTRY_URL names it. On the network thread; answers are sent as RegistryUsers.
namespace registry {

using discord::model::Snowflake;

std::optional<std::string> base_url();

// Tells the registry every five minutes that the user is here; or that the user leaves, until it has heard so once.
net::Task<> announce(backend::EventSender, Snowflake me, bool is_here);
// Asks which of these users are known there.
net::Task<> look_up(backend::EventSender, std::vector<Snowflake>);

}
