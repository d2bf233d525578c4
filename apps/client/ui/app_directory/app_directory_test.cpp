/*
 * Tests the app directory as a user meets it: a signed-in client talks to a test server, is
 * clicked and typed through, and the screen, the requests and the opened links are checked. The
 * Browsing fixture serves the first two cases. The last needs no window and checks which JSON
 * entries become apps.
 */
#include <cstdlib>

#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/model/directory.h"
#include "testing/signed_in.h"
#include "ui/app_directory/app_directory.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;
using discord::testing::KITCHEN;

struct Browsing {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  // Addresses the app asked to open, in order. Filled only after show_alone().
  std::vector<std::string> opened;

  // Without the rest of the window, and so without its question before a link.
  void show_alone() {
    app_directory::open(ana.app, KITCHEN);
    // Draws the directory alone. The link is taken out of the output in a later step, after
    // drawing, and the exchange empties its place so that it is counted once.
    ana.draw_only = [&](Context& ctx) {
      app_directory::draw(ana.app, ctx);
      ana.app.later([&](App& app) {
        if (const auto link = std::exchange(app.ctx().output().open_url, {})) opened.push_back(link->url);
      });
    };
    server.settle();
  }

  void picture(const char* name) {
    // Pictures are saved only when PICTURES names a folder. The names start with a slash, so the
    // folder needs none at its end.
    if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + name);
  }
};

}

TEST_CASE_FIXTURE(Browsing, "an app is found from the server's menu and added") {
  ana.app.ctx().request_focus(Id::of("server_header"));
  server.settle();
  ana.key(Key::Enter);
  ana.click("App Directory");
  picture("/directory.png");
  CHECK(ana.screen.find("Egg Timer")->rect.min.y < ana.screen.find("Dishwasher")->rect.min.y);

  // Two bursts of typing with no pause between them must give a single search, for the trimmed
  // "timers &".
  ana.type("timers ");
  ana.type("& ");
  ana.screen.advance(0.4);
  CHECK(!ana.shows("Kitchen Radio"));
  const auto searches = server.seen("/application-directory-static/search");
  REQUIRE(searches.size() == 1);
  CHECK(searches[0].path.ends_with("?query=timers+%26&page=1&page_size=30&locale=en-GB&guild_id=100"));

  ana.click("Egg Timer");
  picture("/directory-app.png");
  ana.click("Add App");
  CHECK(ana.shows("App added to the server."));
  const auto asked = server.seen("/oauth2/authorize").at(0);
  CHECK(asked.path == "/oauth2/authorize?client_id=811&scope=bot&integration_type=0");
  CHECK(asked.body == R"({"authorize":true,"guild_id":"100","integration_type":0,"permissions":"2048"})");

  // The first Escape goes back to the list, where the field still has the text as typed, with its
  // last space. The second closes the window.
  ana.key(Key::Escape);
  CHECK(ana.shows("timers & "));
  ana.key(Key::Escape);
  CHECK(!ana.screen.find(Id::of("app_search")));
}

TEST_CASE_FIXTURE(Browsing, "an app that can't be added here is added on the web") {
  show_alone();
  SUBCASE("it has a page of its own") {
    ana.click("Dishwasher");
    ana.click("Add App");
    CHECK(opened == std::vector<std::string>{"https://dishwasher.example/install"});
    CHECK(server.seen("/oauth2/authorize").empty());
  }
  SUBCASE("the service refuses") {
    // The refusal makes add_app() fall back to the web page, which must carry the server's id.
    server.fault("/oauth2/authorize", {.status = 403, .code = 50013});
    ana.click("Kitchen Radio");
    ana.click("Add App");
    REQUIRE(opened.size() == 1);
    CHECK(opened[0].ends_with(
        "/oauth2/authorize?client_id=812&scope=bot+applications.commands&permissions=0&guild_id=100"));
  }
}

TEST_CASE("the directory leaves out what is no app") {
  // Only the last result has type 1 and data with an id. Its name of the wrong type doesn't rule
  // it out, and its empty scopes are replaced by the default pair.
  const auto search = json::parse(R"({"results": [{"type": 2, "data": {"id": "1"}}, {"type": "x", "data": {"id": "2"}},
    {"type": 1}, 7, {"type": 1, "data": {"id": "3", "name": 5, "install_params": {"scopes": []}}}]})")
                          ->as<DirectorySearch>();
  REQUIRE(search->apps.size() == 1);
  CHECK(search->apps[0].scopes == "bot applications.commands");
  // The only item has an application without an id, so its collection is dropped too, as is the
  // null.
  const auto collections = json::parse(R"([{"application_directory_collection_items": [{"application": {}}]}, null])")
                               ->as<DirectoryCollections>();
  CHECK(collections->list.empty());
}
