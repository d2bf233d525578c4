#include <thread>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/messages/drafts.h"
#include "base/files.h"
#include "discord/testing/chat_server.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "main/build_app.h"
#include "platform/child_process.h"
#include "platform/installation.h"
#include "platform/product.h"
#include "platform/sealed_file.h"
#include "platform/secret_store.h"
#include "platform/testing/keyring.h"
#include "testing/signed_in.h"

// Whole clients on a desktop with an open keyring, where they keep logins and private files. A process that has found
// its key there never loses it. So ctest runs these tests by their name (client/keyring), in a process of their own,
// and the folder's run skips them.
namespace {

using discord::testing::GENERAL, std::filesystem::exists;

struct Computer {
  Computer() {
    keyring.start_keyring(true);
    sealed_file::read(data_folders::config() / "none");  // begins to look for the key
    REQUIRE(server.until(sealed_file::is_unlocked));
  }

  secret_store::testing::Desktop keyring;
  testing::Server server;
};

TEST_CASE_FIXTURE(Computer, "keyring: two clients on one computer keep each other's drafts" * doctest::skip()) {
  {
    testing::SignedIn here{server, "ana"}, there{server, "ana"};
    here.type("Onions");
    CHECK(app::keep_drafts_now(here.app));
    there.type("Leeks");
    CHECK(app::keep_drafts_now(there.app));
  }
  testing::SignedIn next{server, "ana"};
  CHECK(next.shows("Onions"));
  CHECK(next.shows("Leeks"));
}

TEST_CASE_FIXTURE(Computer, "keyring: what was typed some seconds ago outlasts a crash" * doctest::skip()) {
  testing::SignedIn ana{server, "ana"};
  ana.type("Onions");
  CHECK(server.until([&] {
    ana.frame();
    return drafts::load({server.world.address, server.person("ana").id}).value_or("").contains("Onions");
  }));
}

// The service marks everything above a new message as read.
TEST_CASE_FIXTURE(Computer,
                  "keyring: a message waits until the client knows what came since its last run" * doctest::skip()) {
  {
    testing::SignedIn last_run{server, "ana"};
  }
  server.gateway.hold(true);
  testing::SignedIn ana{server, "ana"};
  ana.type("Only crumbs.");
  ana.key(toolkit::Key::Enter);
  const auto has_arrived = [&] { return server.channel(GENERAL).messages.back()["content"].text() == "Only crumbs."; };
  CHECK(ana.shows("Only crumbs."));
  CHECK_FALSE(has_arrived());
  server.gateway.hold(false);
  CHECK(server.until(has_arrived));
}

// When the desktop ends, the client ends without a question.
TEST_CASE_FIXTURE(Computer,
                  "keyring: a draft and a mute of the last moment are there at the next start" * doctest::skip()) {
  discord::testing::ChatServer chat;
  const std::string token = chat.add_user("ana", "ana");
  const discord::model::AccountId account{chat.address(), accounts::owner(token).value()};
  accounts::Saved saved{.file = data_folders::config() / "accounts.json"};
  accounts::activate(saved, account);
  accounts::keep_login(account, token, [](auto&) {});
  const auto run = [](const char* first_sight, const auto& use) {
    toolkit::testing::Harness screen;
    const auto program = client::build_app({screen.ctx()}, client::start_up(false));
    const auto draw = [&](toolkit::Context& ctx) { program->update(ctx, {}); };
    for (int tries = 0; tries < 2000 && !screen.painted(first_sight); ++tries) {
      screen.frame(draw);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    use(screen, draw);
    program->on_exit();
  };
  run("Message #general", [](auto& screen, const auto& draw) {
    screen.click("Mute", draw);
    screen.type("Onions");
    screen.frame(draw);
  });
  run("Onions", [](auto& screen, const auto&) {
    CHECK(screen.painted("Onions"));
    REQUIRE(screen.find("Mute"));
    CHECK(screen.find("Mute")->value == "on");
  });
}

TEST_CASE_FIXTURE(Computer, "keyring: a login that the service replaces is kept for the next start" * doctest::skip()) {
  discord::testing::Person& person = server.person("ana");
  server.gateway.mutate = [&](const json::Value& sent) {
    if (!sent.has("resume_gateway_url")) return sent;
    person.token = "a new one";
    return discord::testing::merged(sent, json::object({{"auth_token", person.token}}));
  };
  const testing::SignedIn ana{server, "ana"};
  secret_store::wait_until_done();
  CHECK(accounts::login({server.world.address, person.id}) == person.token);
}

TEST_CASE_FIXTURE(Computer, "keyring: logging out asks about drafts, ends the login, and leaves nothing of it here" *
                                doctest::skip()) {
  const discord::model::AccountId account{server.world.address, server.person("ana").id};
  const files::Path picture = data_folders::cache() / "img-v2/picture";
  {
    testing::SignedIn last_run{server, "ana"};
    last_run.type("Onions");
    CHECK(app::keep_drafts_now(last_run.app));
  }
  files::replace(picture, "");
  const char* user = "ana";
  SUBCASE("from the account in use") {}
  SUBCASE("from another one") {
    user = "ben";
  }
  testing::SignedIn client{server, user};
  auto& saved = client.app.state<accounts::Saved>();
  saved.file = data_folders::config() / "accounts.json";
  for (const char* name : {"ana", user}) accounts::activate(saved, {server.world.address, server.person(name).id});
  accounts::keep_login(account, server.person("ana").token, [](auto&) {});
  REQUIRE(secret_store::wait_until_done());
  app::log_out_account(client.app, account);
  server.settle();
  REQUIRE(accounts::login(account));
  client.click("Log Out");  // though the draft is lost
  CHECK(server.until([&] { return server.seen("/auth/logout").size() == 1; }));
  secret_store::wait_until_done();
  CHECK_FALSE(accounts::login(account));
  files::wait_until_kept();
  CHECK_FALSE(exists(data_folders::of_account(account)));
  CHECK_FALSE(exists(data_folders::cache_of_account(account)));
  CHECK(server.until([&] { return exists(picture) != saved.list.empty(); }));
}

TEST_CASE_FIXTURE(Computer,
                  "keyring: an account whose login is locked away isn't taken for logged out" * doctest::skip()) {
  const discord::model::AccountId account{server.world.address, server.person("ana").id};
  testing::SignedIn ben{server, "ben"};
  auto& saved = ben.app.state<accounts::Saved>();
  saved.list = {{.id = account}};
  accounts::keep_login(account, server.person("ana").token, [](auto&) {});
  REQUIRE(secret_store::wait_until_done());
  keyring.end_keyring();
  keyring.start_keyring(false);
  app::log_out_account(ben.app, account);
  CHECK(server.until([&] { return ben.screen.painted("credential store is locked"); }));
  CHECK(saved.list.size() == 1);
}

TEST_CASE_FIXTURE(Computer,
                  "keyring: a user who has the program removed with their data leaves no login" * doctest::skip()) {
  const discord::model::AccountId account{server.world.address, server.person("ana").id};
  accounts::Saved saved{.file = data_folders::config() / "accounts.json"};
  accounts::activate(saved, account);
  files::wait_until_kept();
  accounts::keep_login(account, "token", [](auto&) {});
  REQUIRE(secret_store::wait_until_done());
  const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  const files::Path installation = files::Path(std::getenv("HOME")) / "talverno";
  std::filesystem::create_directories(installation / installation::VERSIONS);
  CHECK(platform::run_program({programs / product::UNINSTALLER, "--remove", installation, "/S", "--delete-data"}) == 0);
  CHECK_FALSE(accounts::login(account));
}

}
