#pragma once

#include <vector>

#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications);
Route<json::Value> games(const std::vector<Snowflake>& applications);

// These are for activities of programs on this machine, which name their application by a text.
Route<json::Value> rpc_application(std::string_view application);     // {"name"}
Route<json::Value> application_assets(std::string_view application);  // [{"name", "id"}]
// [{"url", "external_asset_path"}]
Route<json::Value> external_assets(std::string_view application, const std::vector<std::string>& links);

}
