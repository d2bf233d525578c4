#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "backend/events/local.h"
#include "discord/model/snowflake.h"

// Who else uses this client, as far as they let others know.
namespace app {

using discord::model::Snowflake;

struct ClientUser {
  int64_t since = 0;       // Unix seconds
  bool is_active = false;  // right now
};

// None: that user doesn't use this client, doesn't say so, or isn't known yet. All users who are looked up in one pass
// are asked for together, and again after a minute.
std::optional<ClientUser> find_client_user(App&, Snowflake);
void tell_registry(App&, toolkit::Context&);  // that the user is here, when they want others to know
void registry_answered(App&, const events::RegistryUsers&);

}
