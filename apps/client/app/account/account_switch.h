#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "app/app.h"
#include "backend/events/session.h"
#include "discord/model/account_id.h"

// Signing in and out, and going from one saved account to another. Not to be called while drawing: use app.later.
namespace app {

using discord::model::AccountId;

struct LoginScreen {
  std::string error;                                               // why the last session ended
  bool adds_account = false;                                       // the running session goes on behind it
  std::optional<std::chrono::steady_clock::time_point> signed_in;  // by hand: a login that ends at once is suspicious
  static constexpr auto lives = Lives::Program;
};

void login_with_token(App&, std::string token, std::string server);
void save_account(App&);  // once it is known who signed in; the plug-ins learn it too
void switch_account(App&, const AccountId&);
void begin_add_account(App&);
void return_to_account(App&);  // from the login screen

void reload_account(App&);                     // drops all that is known of it and connects anew, to the same place
void log_out(App&);                            // both ask first if something would be lost
void log_out_account(App&, const AccountId&);  // any saved one
void session_ended(App&, std::string_view reason);  // by the service; the reason is for the log

std::string_view why_no_login(secret_store::WhyMissing);

// Answers of the desktop's store for secrets.
void login_found(App&, const events::LoginFound&);
void login_kept(App&, const events::LoginKept&);

}
