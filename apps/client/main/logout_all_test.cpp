#include <cstdlib>
#include <ostream>

#include <doctest/doctest.h>

#include "base/files.h"
#include "discord/api/server.h"
#include "discord/testing/chat_server.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "main/logout_all.h"
#include "main/reset.h"

namespace {

using discord::model::Snowflake;
using std::filesystem::exists;

constexpr Snowflake ANA{7001}, BEN{7002}, ABROAD{7003};
constexpr char OTHER_SERVER[] = "https://other.example";

// Two accounts at the server, and one whose login is for another.
struct SavedLogins {
  int no_keyring = setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  discord::testing::ChatServer server;
  const std::string server_before = discord::server::base_url();
  const std::filesystem::path config = data_folders::config();

  SavedLogins() {
    accounts::save_server(config / "server", server.address());
    accounts::save({.list = {{.id = ANA}, {.id = BEN}, {.id = ABROAD}}, .file = config / "accounts.json"});
    accounts::keep_login(ANA, server.add_user("ana", "ana"), server.address(), [] {});
    accounts::keep_login(BEN, server.add_user("ben", "ben"), server.address(), [] {});
    accounts::keep_login(ABROAD, "token", OTHER_SERVER, [] {});
    files::replace(data_folders::cache_of_account(ANA) / "messages", "");
    files::replace(config / "talverno.log", "");
  }
  ~SavedLogins() { discord::server::set_base_url(server_before); }
};

}

TEST_CASE_FIXTURE(SavedLogins, "logging everybody out leaves no login, whatever the server answers") {
  server.fault("/auth/logout", {.status = 403});
  SUBCASE("--logout-all") {
    accounts::logout_all();
    CHECK(accounts::load(config / "accounts.json").list.size() == 1);
  }
  SUBCASE("a reset") {
    client::reset();
    CHECK_FALSE(exists(config / "accounts.json"));
  }
  CHECK(server.seen("/auth/logout").size() == 2);
  CHECK_FALSE(accounts::login(ANA, server.address()));
  CHECK_FALSE(accounts::login(BEN, server.address()));
  CHECK_FALSE(accounts::login(ABROAD, OTHER_SERVER));
  CHECK_FALSE(exists(data_folders::cache_of_account(ANA)));
  CHECK(exists(config / "talverno.log"));
}
