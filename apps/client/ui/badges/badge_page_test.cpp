/*
 * Plays a signed-in user's clicks, drags and keys on the badge page against a test server, then
 * checks the text on screen and the request bodies the server saw. Each case starts from a fixture
 * that has already opened the page. Between them the cases cover browsing, arranging with a
 * refused save, a change made elsewhere meanwhile, and use by keyboard alone.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "base/json/parse.h"
#include "discord/routes/profiles.h"
#include "local/remembered_lists.h"
#include "testing/signed_in.h"

namespace {

struct OwnBadges {
  OwnBadges() {
    ana.click("Online");
    ana.click("Badges");
  }

  // Press, move and release each get their own turn, so the page sees a held button before the
  // drop. Both names must be on screen, as their rects are read first.
  void drag(const char* from, const char* to) {
    const toolkit::Vec2 start = ana.screen.find(from)->rect.center(), end = ana.screen.find(to)->rect.center();
    ana.screen.move(start);
    ana.frame();
    ana.screen.press();
    ana.frame();
    ana.screen.move(end);
    server.settle();
    ana.screen.release();
    server.settle();
  }

  // Declared before ana, which is built from it and must be destroyed first.
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

}

TEST_CASE_FIXTURE(OwnBadges,
                  "badge page: a badge tells its progress, counts as seen, and leads to where it is earned") {
  CHECK(ana.shows("MYTHIC"));
  ana.click("Early Riser");
  CHECK(remembered_lists::seen_badges() == std::set<uint32_t>{18});
  ana.click("Nitro");
  for (const char* text : {"Nitro Gold", "RARE", "Unlocked 01/09/25", "5 months to Platinum"})
    CHECK_MESSAGE(ana.shows(text), std::string(text));
  ana.click("Nitro Home");
  CHECK(app::place(ana.app).page == app::HomePage::Nitro);
  ana.screen.advance(1);
  CHECK_FALSE(ana.shows("Your badges"));
}

TEST_CASE_FIXTURE(OwnBadges, "badge page: an arrangement holds the window and survives a refusal until it is saved") {
  const std::string path = discord::routes::arrange_badges({}, {}).path;
  ana.click("Customize Your Badges");
  // The pinned Staff tile is no place to drop on; the nearest one is place 0, so 18 comes before 1
  // in the body below.
  drag("Early Riser", "Staff");
  ana.click("Quester");
  ana.click("Hide Badge");
  // With an unsaved draft, Escape must not discard the page's state.
  ana.key(toolkit::Key::Escape);
  server.fault(path, {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't save your badges"));
  ana.click("Save Changes");
  CHECK(*json::parse(server.seen(path).back().body) ==
        *json::parse(R"({"display_order": [18, 1], "hidden_badges": [14]})"));
  CHECK(ana.shows("Badges saved."));
  ana.screen.advance(1);
  CHECK_FALSE(ana.shows("unsaved changes"));
  ana.key(toolkit::Key::Escape);
  ana.screen.advance(1);
  CHECK_FALSE(ana.shows("Customize your badges"));
}

TEST_CASE_FIXTURE(OwnBadges, "badge page: what another device has hidden meanwhile stays hidden") {
  const std::string path = discord::routes::arrange_badges({}, {}).path;
  ana.click("Customize Your Badges");
  // The user hides only 14 here; 18 in the expected body comes from this other request.
  server.ask("ana", "PATCH", path, *json::parse(R"({"display_order": [1, 14], "hidden_badges": [18]})"));
  ana.click("Quester");
  ana.click("Hide Badge");
  ana.click("Save Changes");
  CHECK(*json::parse(server.seen(path).back().body) ==
        *json::parse(R"({"display_order": [1], "hidden_badges": [14, 18]})"));
}

TEST_CASE_FIXTURE(OwnBadges, "badge page: the keyboard alone arranges and saves") {
  using toolkit::Key;
  const auto choose = [&](const char* name) {
    const auto has_focus = [&] { return ana.app.ctx().has_focus(ana.screen.find(name)->id); };
    REQUIRE(ana.screen.find(name));
    // The limit turns a control that Tab can't reach into a failed check instead of an endless
    // loop.
    for (int stop = 0; stop < 20 && !has_focus(); ++stop) ana.key(Key::Tab);
    REQUIRE_MESSAGE(has_focus(), std::string(name));
    ana.key(Key::Enter);
  };
  choose("Customize Your Badges");
  choose("Quester");
  ana.key(Key::ArrowUp);  // the menu's last row
  ana.key(Key::Enter);
  choose("Save Changes");
  CHECK(ana.shows("Badges saved."));
}
