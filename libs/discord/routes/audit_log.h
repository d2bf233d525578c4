#pragma once

#include <cstdint>
#include <optional>

#include "discord/model/audit_log.h"
#include "discord/routes/route.h"

namespace discord::routes {

inline constexpr uint32_t AUDIT_ENTRIES_PER_PAGE = 50;

struct AuditFilter {
  std::optional<Snowflake> user;  // who acted
  std::optional<uint64_t> action;
};

Route<AuditLog> audit_log(Snowflake guild, const AuditFilter&, std::optional<Snowflake> before = {});

}
