#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "app/app.h"
#include "backend/events/session.h"
#include "discord/model/snowflake.h"
#include "discord/settings_proto/user_settings.h"

namespace app {

using discord::model::Snowflake;

enum class Connection : uint8_t { None, Connecting, Connected, Disconnected, Failed };

struct Session {
  std::optional<Snowflake> account;
  std::string token;
  uint64_t number = 0;  // events of an earlier one are dropped
  bool wanted = false;  // else the login screen shows
  bool demo = false;
  Connection connection = Connection::None;
  std::string trouble;  // why it is disconnected or failed
  static constexpr auto lives = Lives::Program;
};

void start_session(App&, std::optional<Snowflake> account, std::string token);

// The account's settings as the service sent them, also what we don't read: a change is written into them and one of
// their fields goes back.
struct AccountSettings {
  discord::settings_proto::Fields fields;
};

// What the connection reports; dispatches aren't among it.
void connection_changed(App&, const discord::gateway::Report&);

// Status, server folders and favourites.
void user_settings(App&, events::UserSettings&&);

}
