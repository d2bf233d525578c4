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

// None: they don't, or nobody knows yet. Asked for, all that a pass wanted together, and again after a minute.
std::optional<ClientUser> find_client_user(App&, Snowflake);
void tell_registry(App&, toolkit::Context&);  // that the user is here, when they want others to know
void registry_answered(App&, const events::RegistryUsers&);

}
