/*
 * Writes audit log records for the test server. An entry's states before and after are compared
 * field by field, and the finished record goes to the end of the guild's log. The overload that
 * takes a call fills in the caller and the reason and passes the entry on.
 */
#include "discord/testing/audit.h"

#include <algorithm>

namespace discord::testing {
namespace {

// Differences in these keys aren't listed as changes.
constexpr std::string_view NEVER_A_CHANGE[] = {"id", "guild_id", "user", "inviter", "guild", "channel", "token", "url"};

json::Value changes_between(const json::Value& before, const json::Value& after) {
  json::Value changes = json::list();
  // The merged object serves just for its keys, so that a field which one side lacks is visited
  // too.
  const json::Value both = merged(before, after);
  for (const auto& [key, value] : both.members()) {
    if (before[key] == after[key] || std::ranges::count(NEVER_A_CHANGE, key)) continue;
    json::Value change = json::object({{"key", key}});
    // A null side is left out: a topic going from null to "tea" gets a "new_value" and no
    // "old_value".
    if (!before[key].is_null()) change.set("old_value", before[key]);
    if (!after[key].is_null()) change.set("new_value", after[key]);
    changes.push(std::move(change));
  }
  return changes;
}

}

void audit(const Call& call, Guild& guild, const AuditEntry& entry) {
  audit(guild, call.me->id, call.reason(), entry);
}

void audit(Guild& guild, Snowflake user, std::string_view reason, const AuditEntry& entry) {
  // A null `before` means a creation or an entry without a comparison, which is written even if
  // `after` is null too.
  const bool changes_nothing = !entry.before.is_null() && entry.before == entry.after;
  if (!entry.action || changes_nothing) return;
  json::Value record =
      json::object({{"id", new_id()}, {"action_type", entry.action}, {"user_id", user}, {"target_id", entry.target}});
  if (json::Value changes = changes_between(entry.before, entry.after); !changes.items().empty())
    record.set("changes", std::move(changes));
  if (!entry.options.is_null()) record.set("options", entry.options);
  if (!reason.empty()) record.set("reason", reason);
  guild.collections[AUDIT_LOG].push_back(std::move(record));
}

}
