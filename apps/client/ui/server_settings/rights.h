/*
 * Answers from the store what the user may do in a server and whether they own it.
 */
#pragma once

#include "discord/model/permissions.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "store/users.h"

namespace ui::server_settings {

// For a tab's `is_allowed`.
template <discord::model::Permission... wanted> bool has_any(const store::Store& store, store::Snowflake guild) {
  return store::guild_permissions(store, guild).has_any({wanted...});
}

inline bool is_owner(const store::Store& store, store::Snowflake id) {
  const auto* guild = store::guild(store, id);
  // An unknown server, or one without an owner ID, gives false.
  return guild && guild->owner_id && store::is_me(store, *guild->owner_id);
}

}
