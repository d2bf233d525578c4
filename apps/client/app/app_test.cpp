#include <doctest/doctest.h>

#include "app/app.h"
#include "app/app_test_popouts.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/events/requests.h"
#include "testing/client.h"

namespace {

// app_test_popouts.cpp has a struct of the same name.
struct Popout {
  std::string text = "mine";
};

struct Menu {
  int rows = 1;
  static constexpr auto lives = app::Lives::Channel;
};
struct Volume {
  int percent = 100;
  static constexpr auto lives = app::Lives::Program;
};

struct Ban {
  uint64_t id = 0;
};
bool read(json::Reader& reader, Ban& ban) {
  ban.id = reader.get<uint64_t>("id");
  reader.skip();
  return ban.id != 0;
}

}

TEST_CASE("two files keep a state of the same name: each has its own") {
  testing::Client client;
  client.app.state<Popout>().text = "changed";
  app_test::change_other_popout(client.app, 7);
  CHECK(client.app.state<Popout>().text == "changed");
  CHECK(app_test::other_popout(client.app) == 7);
}

TEST_CASE("a state ends with the channel, the account or never") {
  testing::Client client;
  const auto change = [&] {
    client.app.state<Menu>().rows = 2;
    client.app.state<Popout>().text = "changed";
    client.app.state<Volume>().percent = 50;
  };
  change();
  client.app.end(app::Lives::Channel);
  CHECK(client.app.state<Menu>().rows == 1);
  CHECK(client.app.state<Popout>().text == "changed");
  change();
  client.app.end(app::Lives::Account);
  CHECK(client.app.state<Menu>().rows == 1);
  CHECK(client.app.state<Popout>().text == "mine");
  CHECK(client.app.state<Volume>().percent == 50);
}

TEST_CASE("what is left for later runs in order after the pass; what that leaves waits for the next") {
  testing::Client client;
  std::string seen;
  client.screen.frame([&](toolkit::Context&) {
    client.app.later([&](app::App& app) {
      seen += 'a';
      app.later([&](app::App&) { seen += 'c'; });
    });
    client.app.later([&](app::App&) { seen += 'b'; });
    CHECK(seen.empty());
  });
  CHECK(seen == "ab");
  client.screen.frame([](toolkit::Context&) {});
  CHECK(seen == "abc");
}

TEST_CASE("a request is answered once, and never after a change of account") {
  testing::Client client;
  int answers = 0;
  const auto ask = [&] {
    app::request(client.app, app::Put{"/users/@me/notes", json::object({{"note", "hi"}}), " \n"},
                 [&](app::App&, app::Answer answer) { answers += answer.has_value(); });
    return client.sent<backend::commands::HttpRequest>();
  };
  const auto sent = ask();
  CHECK(sent.path == "/users/@me/notes");
  client.receive(backend::events::RequestDone{sent.key, json::Value()});
  client.receive(backend::events::RequestDone{sent.key, json::Value()});
  CHECK(answers == 1);

  const auto late = ask();
  client.app.end(app::Lives::Account);
  client.receive(backend::events::RequestDone{late.key, json::Value()});
  CHECK(answers == 1);

  app::request(client.app, app::Delete{"/guilds/10/bans/7", {}, " rude "});
  CHECK(client.sent<backend::commands::HttpRequestWithReason>().reason == "rude");
}

TEST_CASE("a page is asked for once, read once, and anew after a failure") {
  testing::Client client;
  using Bans = std::vector<Ban>;
  const auto load = [&] { return app::load<Bans>(client.app, "bans", "/guilds/10/bans"); };
  CHECK_FALSE(load());
  client.receive(backend::events::RequestDone{"bans", std::unexpected(base::Error{"no"})});
  client.forget_sent();
  REQUIRE(load().error);
  CHECK(load().error->text == "no");
  CHECK_FALSE(client.has_sent<backend::commands::HttpRequest>());

  *load().again = true;
  CHECK_FALSE(load());
  CHECK(client.sent<backend::commands::HttpRequest>().path == "/guilds/10/bans");
  client.receive(backend::events::RequestDone{"bans", json::list({json::object({{"id", 5}})})});
  REQUIRE(load());
  CHECK(load()->front().id == 5);
  app::find_loaded<Bans>(client.app, "bans")->clear();
  CHECK(load()->empty());
}
