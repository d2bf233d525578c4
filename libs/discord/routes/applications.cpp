#include "discord/routes/applications.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications) {
  return {Get, path("/applications/public?application_ids={}", applications)};
}

Route<json::Value> games(const std::vector<Snowflake>& applications) {
  return {Get, path("/games?game_ids={}", applications)};
}

}
