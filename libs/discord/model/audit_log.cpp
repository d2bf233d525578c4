#include "discord/model/audit_log.h"

#include <algorithm>

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::Value;

constexpr std::string_view NAMED_LISTS[] = {"webhooks", "integrations", "threads", "guild_scheduled_events"};

AuditChange change_from(const Value& change) {
  const auto given = [&](std::string_view key) { return change.has(key) ? std::optional(change[key]) : std::nullopt; };
  return {std::string(change["key"].text()), given("old_value"), given("new_value")};
}

AuditLogEntry entry_from(const Value& record) {
  AuditLogEntry entry{.id = id_from(record["id"]).value_or(Snowflake{}),
                      .action = taken<uint64_t>(record["action_type"]).value_or(0),
                      .user = id_from(record["user_id"]),
                      .target = id_from(record["target_id"]),
                      .options = record["options"],
                      .changes = {},
                      .reason = std::string(record["reason"].text())};
  for (const Value& change : record["changes"].items()) entry.changes.push_back(change_from(change));
  return entry;
}

}

const AuditChange* find_change(const AuditLogEntry& entry, std::string_view key) {
  const auto found = std::ranges::find(entry.changes, key, &AuditChange::key);
  return found == entry.changes.end() ? nullptr : &*found;
}

std::string_view changed_text(const AuditLogEntry& entry, std::string_view key) {
  const AuditChange* change = find_change(entry, key);
  if (!change) return {};
  if (change->new_value && change->new_value->kind() == json::Kind::Text) return change->new_value->text();
  return change->old_value ? change->old_value->text() : std::string_view();
}

bool read(json::Reader& reader, AuditLog& log) {
  Value page;
  if (!read(reader, page)) return false;
  for (const Value& entry : page["audit_log_entries"].items()) log.entries.push_back(entry_from(entry));
  for (const Value& record : page["users"].items())
    if (const auto user = taken<User>(record)) log.users.emplace(user->id, *user);
  for (const std::string_view list : NAMED_LISTS)
    for (const Value& record : page[list].items())
      if (const auto id = id_from(record["id"]); id && !record["name"].text().empty())
        log.names.emplace(*id, record["name"].text());
  return true;
}

}
