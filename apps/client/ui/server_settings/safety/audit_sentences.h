#pragma once

#include <string>
#include <vector>

#include "discord/model/audit_log.h"
#include "store/store.h"
#include "ui/widgets/names.h"

// What the audit log's entries say, in words.
namespace ui::server_settings {

struct AuditSegment {
  std::string text;
  bool bold = false;
};

// An entry, and where the names in it are looked up.
struct AuditScene {
  const store::Store& store;
  Snowflake guild;
  const AuditLog& log;
  const AuditLogEntry& entry;
};

std::string audit_actor_name(const AuditScene&);
std::vector<AuditSegment> format_audit_entry(const AuditScene&);  // "ana", " banned ", "mallory"

std::string audit_change_text(const AuditChange&);  // "Name: old → new"

}
