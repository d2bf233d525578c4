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

// The accounts that have signed in on this machine. Their profiles are in accounts.json. Their logins are only among
// the desktop's secrets, each bound to the server that gave it.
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

Saved load(std::filesystem::path file);  // also from older versions
void save(const Saved&);

// All of these save what they change.
void activate(Saved&, const AccountId&);  // adds it when it is new
void refresh(Saved&, const AccountId&, const discord::model::User&);
void forget(Saved&, const AccountId&);  // with its login and files, but not its drafts: only logging out deletes those

void keep_login(const AccountId&, const std::string& token, secret_store::Answer);  // returns at once
Result<std::string, secret_store::WhyMissing> login(const AccountId&,
                                                    secret_store::Ask = secret_store::Ask::User);  // waits

// Older versions saved no server, so an account may have been taken over with the wrong one. This returns the servers
// that its login is for. It waits, like login().
std::vector<std::string> servers_with_login(Snowflake user);
void move(Saved&, const AccountId& from, const AccountId& to);  // with its files
void forget_logins_everywhere(Snowflake user);                  // at every server, when all accounts are removed

std::optional<Snowflake> owner(std::string_view token);  // none: the token doesn't contain it
std::string fingerprint(std::string_view token);         // tells logins apart in the log; empty without one

// The server of the last login; before the first login, the service's own. Kept in a file beside accounts.json.
std::string load_server(const std::filesystem::path& file);
void save_server(const std::filesystem::path& file, std::string_view address);

}
