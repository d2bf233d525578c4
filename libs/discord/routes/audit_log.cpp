#include "discord/routes/audit_log.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<AuditLog> audit_log(Snowflake guild, const AuditFilter& filter, std::optional<Snowflake> before) {
  return {Get, path("/guilds/{}/audit-logs?limit={}&before={}&user_id={}&action_type={}", guild, AUDIT_ENTRIES_PER_PAGE,
                    before, filter.user, filter.action)};
}

}
