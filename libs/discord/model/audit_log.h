#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/model/user.h"

namespace discord::model {

struct AuditChange {
  std::string key;
  std::optional<json::Value> old_value, new_value;  // a null counts as given
};

struct AuditLogEntry {
  Snowflake id;
  uint64_t action = 0;
  std::optional<Snowflake> user, target;
  json::Value options;  // further facts, which differ by action
  std::vector<AuditChange> changes;
  std::string reason;
};

// One page of a guild's audit log.
struct AuditLog {
  std::vector<AuditLogEntry> entries;  // the newest first
  std::map<Snowflake, User> users;
  std::map<Snowflake, std::string> names;  // of the webhooks, integrations, threads and events that entries concern
};

const AuditChange* find_change(const AuditLogEntry&, std::string_view key);
std::string_view changed_text(const AuditLogEntry&, std::string_view key);  // the new text or, if none, the old

bool read(json::Reader&, AuditLog&);

}
