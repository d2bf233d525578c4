#pragma once

#include "discord/testing/call.h"

namespace discord::testing {

struct AuditEntry {
  int action = 0;  // 0: nothing is written
  json::Value target{};
  json::Value before{}, after{};  // the fields in which they differ are the entry's changes
  json::Value options{};
};

// Writes an entry into the guild's audit log, with the caller and the request's X-Audit-Log-Reason.
void audit(const Call&, Guild&, const AuditEntry&);

void audit(Guild&, Snowflake user, std::string_view reason, const AuditEntry&);

inline constexpr std::string_view AUDIT_LOG = "audit_log";  // the collection, the oldest first

}
