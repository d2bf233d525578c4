#pragma once

#include <optional>
#include <string>
#include <vector>

#include "backend/link.h"
#include "discord/model/snowflake.h"
#include "net/task.h"

// An optional server that knows who uses this client, by hashes of their ids. Off unless
// TALVERNO_REGISTRY_URL is its address. Runs on the network thread; answers are sent as RegistryUsers.
namespace registry {

using discord::model::Snowflake;

std::optional<std::string> base_url();

// `is_here`: tells the registry every five minutes that the user uses this client. Otherwise tells it that the user has
// stopped, and repeats that until it succeeds.
net::Task<> announce(backend::EventSender, Snowflake me, bool is_here);
// Asks which of these users the registry knows.
net::Task<> look_up(backend::EventSender, std::vector<Snowflake>);

}
