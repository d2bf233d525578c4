#include "discord/routes/applications.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications) {
  return {Get, path("/applications/public?application_ids={}", applications)};
}

Route<json::Value> games(const std::vector<Snowflake>& applications) {
  return {Get, path("/games?game_ids={}", applications)};
}

Route<json::Value> rpc_application(std::string_view application) {
  return {Get, path("/oauth2/applications/{}/rpc", application)};
}

Route<json::Value> application_assets(std::string_view application) {
  return {Get, path("/oauth2/applications/{}/assets", application)};
}

Route<json::Value> external_assets(std::string_view application, const std::vector<std::string>& links) {
  return {Post, path("/applications/{}/external-assets", application), object({{"urls", links}})};
}

}
