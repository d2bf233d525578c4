#include <doctest/doctest.h>

#include "app/app.h"
#include "app/app_test_popouts.h"
#include "app/toasts.h"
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
