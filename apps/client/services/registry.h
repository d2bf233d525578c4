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

net::Task<> announce(backend::EventSender, Snowflake me,
                     bool is_here);  // again and again; a farewell until it is heard
net::Task<> look_up(backend::EventSender, std::vector<Snowflake>);

}
