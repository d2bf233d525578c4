#include "discord/routes/applications.h"

#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications) {
  return {Get, path("/applications/public?application_ids={}", applications)};
}

Route<json::Value> games(const std::vector<Snowflake>& applications) {
  return {Get, path("/games?game_ids={}", applications)};
}

Route<> use_component(const ComponentUse& use) {
  const Value component =
      object({{"component_type", use.component_type}, {"custom_id", use.custom_id}, {"values", use.values}});
  return {Post, path("/interactions"),
          object({{"type", interaction_type::MESSAGE_COMPONENT},
                  {"nonce", use.nonce},
                  {"guild_id", use.guild},
                  {"channel_id", use.channel},
                  {"message_id", use.message},
                  {"application_id", use.application},
                  {"session_id", use.session_id},
                  {"message_flags", use.message_flags},
                  {"data", without_nulls(component)}})};
}

}
