/*
 * Draws the title bar alone for a signed-in client and checks where its texts are painted and
 * where the Tab key puts the focus.
 */
#include <doctest/doctest.h>

#include "testing/signed_in.h"
#include "ui/main_frame/title_bar.h"

TEST_CASE("title bar: in a narrow window the name ends before the buttons") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.draw_only = [&](toolkit::Context& ctx) { ui::main_frame::draw_title_bar(ana.app, ctx); };
  ana.screen.resize({420, 300});
  ana.settle();
  float end = 0;
  for (const auto& painted : ana.screen.texts())
    if (painted.text.starts_with("Kit")) end = painted.rect.max.x;
  // Zero means that no painted text began with "Kit"; the comparison below would then pass without
  // testing anything.
  REQUIRE(end > 0);
  CHECK(end <= ana.screen.find("Inbox")->rect.min.x);
}

TEST_CASE("title bar: Tab passes the window's buttons by, so that no stray Space ends the program") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.draw_only = [&](toolkit::Context& ctx) { ui::main_frame::draw_title_bar(ana.app, ctx); };
  for (int stop = 0; stop < 8; ++stop) {
    ana.key(toolkit::Key::Tab);
    // The button is looked up again after each press, since every key may lead to a new frame.
    const toolkit::WidgetNode* close = ana.screen.find("Close");
    REQUIRE(close);
    CHECK_FALSE(ana.screen.ctx().has_focus(close->id));
  }
}
