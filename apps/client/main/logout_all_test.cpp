#include <cstdlib>
#include <ostream>

#include <doctest/doctest.h>

#include "base/files.h"
#include "discord/testing/chat_server.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "main/logout_all.h"
#include "main/reset.h"

namespace {

using discord::model::AccountId, std::filesystem::exists;

// Two accounts at one server, one at another, and a login that an older version saved without its server.
struct SavedLogins {
  discord::testing::ChatServer server, other;
  const std::filesystem::path config = data_folders::config();
  const AccountId ana{server.address(), {7001}}, ben{server.address(), {7002}}, abroad{other.address(), {7001}},
      older{"https://older.example", {7002}};

  SavedLogins() {
    accounts::save({.list = {{.id = ana}, {.id = ben}, {.id = abroad}}, .file = config / "accounts.json"});
    accounts::keep_login(ana, server.add_user("ana", "ana"), [](auto&) {});
    accounts::keep_login(ben, server.add_user("ben", "ben"), [](auto&) {});
    accounts::keep_login(abroad, other.add_user("ana", "ana"), [](auto&) {});
    accounts::keep_login(older, "token", [](auto&) {});
    files::replace(data_folders::cache_of_account(ana) / "messages", "");
    files::replace(config / "talverno.log", "");
  }
};

}

TEST_CASE_FIXTURE(SavedLogins, "logging everybody out leaves no login, whatever the server answers") {
  server.fault("/auth/logout", {.status = 403});
  SUBCASE("--logout-all") {
    accounts::logout_all();
    CHECK(accounts::load(config / "accounts.json").list.empty());
  }
  SUBCASE("a reset") {
    client::reset();
    CHECK_FALSE(exists(config / "accounts.json"));
  }
  CHECK(server.seen("/auth/logout").size() == 2);
  CHECK(other.seen("/auth/logout").size() == 1);
  for (const AccountId& account : {ana, ben, abroad, older}) CHECK_FALSE(accounts::login(account));
  CHECK_FALSE(exists(data_folders::cache_of_account(ana)));
  CHECK(exists(config / "talverno.log"));
}
