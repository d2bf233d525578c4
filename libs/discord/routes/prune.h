#pragma once

#include <cstdint>

#include "discord/routes/route.h"

// Pruning kicks the members without a role who haven't been seen for some days. Both answers have their number in
// "pruned".
namespace discord::routes {

Route<json::Value> prune_count(Snowflake guild, uint32_t days);
Route<json::Value> prune(Snowflake guild, uint32_t days);

}
