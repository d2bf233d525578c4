#include <set>

#include <doctest/doctest.h>

#include "testing/signed_in.h"
#include "ui/server_settings/window.h"
#include "ui/settings/window.h"

namespace {

using toolkit::Key;

TEST_CASE("user settings: the keys open, search and close; Escape leaves the search field first") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::Comma, {.ctrl = true});
  REQUIRE(ana.shows("Subscriptions"));

  ana.key(Key::F, {.ctrl = true});
  ana.type("SPELL");
  CHECK(ana.shows("Message Box"));
  CHECK_FALSE(ana.shows("Typing Effects"));
  CHECK_FALSE(ana.shows("Subscriptions"));

  ana.key(Key::Escape);
  CHECK(ana.screen.find("Appearance"));
  ana.key(Key::Escape);
  CHECK_FALSE(ana.screen.find("Appearance"));

  ana.click("User Settings");
  CHECK(ana.shows("Subscriptions"));  // the search is forgotten
  ana.key(Key::F, {.ctrl = true});
  ana.type("clearurls");
  CHECK(ana.screen.find("Plindor Plugins"));
  ana.key(Key::Escape);
  ana.key(Key::Comma, {.ctrl = true});
  CHECK_FALSE(ana.screen.find("Plindor Plugins"));
}

TEST_CASE("settings: no page stands twice in its table") {
  for (const auto table : {ui::settings::pages(), ui::server_settings::tabs()}) {
    std::set<std::string_view> keys;
    for (const auto& entry : table)
      if (entry.page) CHECK_MESSAGE(keys.insert(entry.page->key).second, entry.page->key);
  }
}

}
