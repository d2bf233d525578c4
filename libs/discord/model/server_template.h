#pragma once

#include <cstdint>
#include <string>

#include "base/json/table.h"

namespace discord::model {

// A copy of a guild's channels, roles and settings, from which anybody can make a guild.
struct ServerTemplate {
  std::string code, name, description;
  uint64_t usage_count = 0;
  std::string updated_at;
  bool is_dirty = false;  // the guild has changed since
  static const json::Table table;
};

std::string template_link(const ServerTemplate&);

}
