#pragma once

#include "discord/model/permissions.h"
#include "store/permissions.h"

namespace ui::server_settings {

// For a tab's `is_allowed`.
template <discord::model::Permission... wanted> bool has_any(const store::Store& store, store::Snowflake guild) {
  return store::guild_permissions(store, guild).has_any({wanted...});
}

}
