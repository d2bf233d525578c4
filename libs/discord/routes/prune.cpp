#include "discord/routes/prune.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> prune_count(Snowflake guild, uint32_t days) {
  return {Get, path("/guilds/{}/prune?days={}", guild, days)};
}

Route<json::Value> prune(Snowflake guild, uint32_t days) {
  return {Post, path("/guilds/{}/prune", guild),
          object({{"days", days}, {"compute_prune_count", true}, {"include_roles", list()}})};
}

}
