#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "app/app.h"
#include "backend/events/session.h"
#include "discord/model/account_id.h"
#include "discord/model/snowflake.h"
#include "discord/settings_proto/user_settings.h"

namespace accounts {
struct Saved;
}

namespace app {

using discord::model::AccountId, discord::model::Snowflake;

enum class Connection : uint8_t { None, Connecting, Connected, Disconnected, Failed };
const char* name_of(Connection);  // as the user reads and hears it

struct Session {
  std::optional<AccountId> account;  // none also until an unknown login's READY
  std::string token;
  std::string server;   // whose login that is, or was
  uint64_t number = 0;  // events of an earlier one are dropped
  bool wanted = false;  // else the login screen shows
  bool demo = false;
  Connection connection = Connection::None;
  std::string trouble;           // why it is disconnected or failed
  bool loss_is_told = false;     // to somebody who doesn't see it
  bool awaits_snapshot = false;  // what the account looked like last time is still being read
  static constexpr auto lives = Lives::Program;
};

void start_session(App&, std::optional<AccountId>, std::string token);  // an unknown one is at the session's server

// The account's settings as the service sent them, also what we don't read: a change is written into them and one of
// their fields goes back.
struct AccountSettings {
  discord::settings_proto::Fields fields;
};

// Before there is a window: the account that was last signed in connects while it opens. The app then takes over.
void connect_saved_login(backend::Link&, const accounts::Saved&);
void adopt_saved_login(App&, accounts::Saved, std::string server);  // for a login, if there is none
// Once the window is up, and no longer covers the desktop's question for a password.
void ask_for_saved_login(App&);
void connect_demo(backend::Link&);
void adopt_demo(App&);

// Starts the program anew, with the same arguments, and closes this one.
void restart(App&);

}
