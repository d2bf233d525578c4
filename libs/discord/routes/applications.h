#pragma once

#include <cstdint>
#include <vector>

#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> public_applications(const std::vector<Snowflake>& applications);
Route<json::Value> games(const std::vector<Snowflake>& applications);

// A click on a button of an application's message, or a choice in its select menu.
struct ComponentUse {
  std::optional<Snowflake> guild;
  Snowflake channel, message, application;
  uint64_t message_flags = 0;
  uint8_t component_type = 0;
  std::string custom_id;
  std::optional<std::vector<std::string>> values;
  std::string session_id, nonce;
};

Route<> use_component(const ComponentUse& use);  // the gateway tells how it ended

}
