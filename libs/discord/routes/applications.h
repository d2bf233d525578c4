#pragma once

#include <vector>

#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications);
Route<json::Value> games(const std::vector<Snowflake>& applications);

}
