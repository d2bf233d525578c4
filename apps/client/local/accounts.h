#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/lives.h"
#include "discord/model/account_id.h"
#include "platform/secret_store.h"

namespace discord::model {
struct User;
}

// Who has signed in on this machine. Profiles lie in accounts.json; logins only with the desktop's secrets, each bound
// to the server that gave it.
namespace accounts {

using discord::model::AccountId, discord::model::Snowflake;

inline constexpr size_t MOST = 5;

struct Account {
  AccountId id;
  std::string username;
  std::optional<std::string> global_name, avatar;
};

struct Saved {
  std::vector<Account> list;  // as they were added
  std::optional<AccountId> active;
  std::filesystem::path file;  // empty: nothing is remembered
  static constexpr auto lives = base::Lives::Program;
};

Saved load(std::filesystem::path file);  // takes over what older versions kept
void save(const Saved&);

// All of these save what they change.
void activate(Saved&, const AccountId&);  // adds it when it is new
void refresh(Saved&, const AccountId&, const discord::model::User&);
void forget(Saved&, const AccountId&);  // with its login and its files, but for drafts: only who logs out deletes them

void keep_login(const AccountId&, const std::string& token, secret_store::Answer);  // returns at once
Result<std::string, secret_store::Unfound> login(const AccountId&,
                                                 secret_store::Ask = secret_store::Ask::User);  // waits

// Older versions noted no server, so an account may have been taken over for a wrong one. Its login tells the right
// ones, which also waits.
std::vector<std::string> servers_with_login(Snowflake user);
void move(Saved&, const AccountId& from, const AccountId& to);  // with its files
void forget_logins_everywhere(Snowflake user);                  // at every server: for whoever removes all accounts

std::optional<Snowflake> owner(std::string_view token);  // none: it doesn't say
std::string fingerprint(std::string_view token);         // tells logins apart in the log; empty without one

// The address the last login went to; the service's own before the first. Beside accounts.json.
std::string load_server(const std::filesystem::path& file);
void save_server(const std::filesystem::path& file, std::string_view address);

}
