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
  std::optional<AccountId> account;  // none before READY, if the login doesn't say whose it is
  std::string token;
  std::string server;   // where the login is valid, or was
  uint64_t number = 0;  // counts the sessions: events of an earlier one are dropped
  bool wanted = false;  // false: the login screen shows
  bool demo = false;
  Connection connection = Connection::None;
  std::string trouble;           // why it is disconnected or failed
  bool loss_is_told = false;     // the screen reader has announced it
  bool awaits_snapshot = false;  // the account's copy from the last run is still being read
  static constexpr auto lives = Lives::Program;
};

void start_session(App&, std::optional<AccountId>, std::string token);  // none: not known yet

// The account's settings as the service sent them, including those that we don't read: a change is written into them,
// and the changed field is sent back.
struct AccountSettings {
  discord::settings_proto::Fields fields;
};

// Called before there is a window, so that the account of the last run connects while the window opens. The app then
// takes the session over with adopt_saved_login.
void connect_saved_login(backend::Link&, const accounts::Saved&);
void adopt_saved_login(App&, accounts::Saved, std::string server);  // for a new login, if no account is saved
// Once the window is up, and no longer covers the desktop's question for a password.
void ask_for_saved_login(App&);
void connect_demo(backend::Link&);
void adopt_demo(App&);

// Starts the program anew, with the same arguments, and closes this one.
void restart(App&);

}
